// Checks the QR encoder with an independent reader: zbarimg, from Debian's package zbar-tools.
#include "base/qr.h"

#include <gtest/gtest.h>

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

// Writes a binary grey PGM with one byte per pixel, 0 for dark and 255 for light. Each module
// becomes 4 x 4 pixels, and a light margin of 4 modules surrounds the code, because readers need
// it to find the edges. A code of 21 modules gives (21 + 8) * 4 = 116 pixels a side.
static void savePicture(const qr::Code& code, const std::string& path) {
    const int scale = 4, margin = 4;
    const int side = (code.n + 2 * margin) * scale;
    FILE* f = fopen(path.c_str(), "wb");
    ASSERT_TRUE(f);
    fprintf(f, "P5 %d %d 255\n", side, side);
    for (int y = 0; y < side; y++)
        for (int x = 0; x < side; x++) {
            // The margin gives negative numbers: y = 15 is row -1 and y = 16 is row 0. They must
            // be tested before code.m is indexed.
            int row = y / scale - margin, col = x / scale - margin;
            bool inside = row >= 0 && col >= 0 && row < code.n && col < code.n;
            fputc(inside && code.m[row][col] ? 0 : 255, f);
        }
    fclose(f);
}

// Reads the text from a picture. Returns false if the reader is not installed.
static bool readBack(const std::string& path, std::string& text) {
    int ends[2];
    if (pipe(ends) != 0) return false;
    pid_t child = fork();
    if (child == 0) {
        dup2(ends[1], 1);
        dup2(open("/dev/null", O_WRONLY), 2);
        close(ends[0]);
        execlp("zbarimg", "zbarimg", "--quiet", "--raw", "--oneshot", "-Sbinary", path.c_str(), (char*)nullptr);
        _exit(127);
    }
    // While the parent holds this end open, read() below would never report the end of the output.
    close(ends[1]);
    text.clear();
    char buffer[512];
    for (ssize_t n; (n = read(ends[0], buffer, sizeof buffer)) > 0;) text.append(buffer, n);
    close(ends[0]);
    int status = 0;
    waitpid(child, &status, 0);
    // The child exits with 127 if execlp fails. After other failures the result is true, and the
    // comparison of the texts fails instead.
    return !(WIFEXITED(status) && WEXITSTATUS(status) == 127);
}

TEST(Qr, IndependentReaderReturnsTheSameText) {
    const std::string link = "otpauth://totp/Quorvel:mira%40quorvel.example?secret=JBMRJ6EKCWZR0FQOGWITP2VPTILP1DCI&"
                             "issuer=Quorvel&digits=6&period=30";
    // Cuts the link for short lengths and extends it with varying letters for long ones. The link
    // has 119 bytes, so a length of 122 adds three.
    auto filled = [&](size_t length) {
        std::string text = link;
        while (text.size() < length) text += char('A' + text.size() * 7 % 26);
        return text.substr(0, length);
    };
    std::string path = testing::TempDir() + "qr-" + std::to_string(getpid()) + ".pgm";
    // The longest text of each version, and the shortest of the next one.
    for (size_t length :
         {1, 14, 15, 26, 27, 42, 43, 62, 63, 84, 85, 106, 107, 110, 122, 123, 152, 153, 180, 181, 213}) {
        qr::Code code;
        qr::encode(filled(length), code);
        ASSERT_GT(code.n, 0) << length;
        savePicture(code, path);
        std::string text;
        if (!readBack(path, text)) GTEST_SKIP() << "zbarimg is not installed (package zbar-tools)";
        // A code of version v has 17 + 4v modules a side, so 21 is version 1 and 57 is version 10.
        EXPECT_EQ(text, filled(length)) << "version " << (code.n - 17) / 4;
    }
    remove(path.c_str());
}

TEST(Qr, SizeFollowsLengthAndTooLongTextChangesNothing) {
    qr::Code code;
    qr::encode("", code);
    EXPECT_EQ(code.n, 21);
    qr::encode(std::string(14, 'a'), code);
    EXPECT_EQ(code.n, 21);
    qr::encode(std::string(15, 'a'), code);
    EXPECT_EQ(code.n, 25);
    qr::encode(std::string(213, 'a'), code);
    EXPECT_EQ(code.n, 57);
    auto before = code.m;
    // Uses another letter than the text before, so that anything written would show in the
    // comparison.
    qr::encode(std::string(214, 'b'), code);
    EXPECT_EQ(code.m, before);
}
