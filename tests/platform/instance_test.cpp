// The channel between a running client and a second start.
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include "platform/instance.h"
#include "support.h"
#include "windows.h"

namespace {
struct Instance : testing::Test {
    Folder folder;
    Variable place{"XDG_RUNTIME_DIR", std::string(folder / "").c_str()};
    std::string path = folder / ("quorvel-" + std::to_string(getuid()) + ".sock");
    sockaddr_un address = {};

    void SetUp() override {
        address.sun_family = AF_UNIX;
        path.copy(address.sun_path, sizeof address.sun_path - 1);
    }
    int dial() const { // -1 if nobody answers
        int fd = socket(AF_UNIX, SOCK_STREAM, 0);
        if (connect(fd, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return fd;
        close(fd);
        return -1;
    }
    void say(const std::string& text) const {
        int fd = dial();
        ASSERT_GE(fd, 0);
        EXPECT_EQ(write(fd, text.data(), text.size()), ssize_t(text.size()));
        close(fd);
    }
};
const UINT show = RegisterWindowMessageW(L"Quorvel.ShowYourWindow");
} // namespace

TEST_F(Instance, ReceivesMessagesOfASecondStart) {
    std::ofstream(path) << "left by a crash";
    std::vector<std::string> data;
    unsigned long shownFor = 0;
    Window main({.cls = L"QuorvelWindow", .answer = [&](const MSG& m) -> std::optional<LRESULT> {
                     if (m.message == show) shownFor = qvs().askedAt;
                     if (m.message != WM_COPYDATA) return {};
                     auto copy = reinterpret_cast<COPYDATASTRUCT*>(m.lParam);
                     EXPECT_EQ(copy->dwData, 0x1A71u);
                     data.emplace_back(static_cast<char*>(copy->lpData), copy->cbData);
                     return 0;
                 }});
    struct stat info;
    ASSERT_EQ(stat(path.c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600u);

    say("SHOW\n"); // not exactly the expected text
    say("");
    say("DATA ");
    say("DATA quorvel://invite/abcd");
    say("AT 4294967295 SHOW");
    ASSERT_TRUE(runUntil([&] { return main.count(show) > 0; }));
    EXPECT_EQ(main.count(show), 1);
    EXPECT_EQ(shownFor, 4294967295u);
    EXPECT_EQ(qvs().askedAt, 0u); // what the user does next counts as new
    EXPECT_EQ(data, (std::vector<std::string>{"", "quorvel://invite/abcd"}));

    // While this client shuts down a second start must not find it, or both would end.
    int hanging = dial();
    DestroyWindow(main.w);
    EXPECT_EQ(dial(), -1);
    EXPECT_NE(access(path.c_str(), F_OK), 0);
    EXPECT_EQ(FindWindowW(L"QuorvelWindow", nullptr), nullptr);
    close(hanging);

    Window next({.cls = L"QuorvelWindow"});
    say("SHOW");
    EXPECT_TRUE(runUntil([&] { return next.count(show) == 1; }));
}

TEST_F(Instance, TellsASecondStartItsScreen) {
    Window main({.cls = L"QuorvelWindow"});
    const std::string here = getenv("DISPLAY");
    Variable display("DISPLAY", (here + ".0").c_str());
    EXPECT_EQ(qv_otherScreen(), L"");
    display.set(":77");
    EXPECT_EQ(qv_otherScreen(), qv::wide(here));
}

TEST_F(Instance, SendsMessagesToARunningClient) {
    EXPECT_EQ(FindWindowW(L"QuorvelWindow", nullptr), nullptr);
    int running = socket(AF_UNIX, SOCK_STREAM, 0);
    ASSERT_EQ(bind(running, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
    listen(running, 4);
    auto heard = [&] {
        int fd = accept(running, nullptr, nullptr);
        std::string text(100, 0);
        text.resize(size_t(std::max<ssize_t>(0, read(fd, text.data(), text.size()))));
        close(fd);
        return text;
    };
    HWND other = FindWindowW(L"QuorvelWindow", nullptr);
    ASSERT_TRUE(other);
    EXPECT_EQ(heard(), "");
    EXPECT_FALSE(IsWindow(other));
    EXPECT_EQ(FindWindowW(L"Another", nullptr), nullptr);

    char link[] = "quorvel://x";
    COPYDATASTRUCT copy{1, 11, link};
    DWORD_PTR result = 0;
    EXPECT_TRUE(SendMessageTimeoutW(other, WM_COPYDATA, 0, reinterpret_cast<LPARAM>(&copy), 0, 1000, &result));
    EXPECT_EQ(heard(), "DATA quorvel://x");
    EXPECT_EQ(result, 0xC0DEu);
    EXPECT_TRUE(SendMessageTimeoutW(other, show, 0, 0, 0, 1000, &result));
    EXPECT_EQ(heard(), "SHOW");
    close(running);
    EXPECT_FALSE(SendMessageTimeoutW(other, show, 0, 0, 0, 1000, &result));
    EXPECT_EQ(result, 0u);
}
