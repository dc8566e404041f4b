/*
 * Keeps a replacement for an interface sound as two files named after its number: raw samples in
 * ".pcm", the displayed name in ".txt". choose() converts and writes them, and loaded() reads them
 * back on first use into a map guarded by the mutex. Choosing or resetting erases the map entry,
 * so the next lookup reads the disk again.
 */
#include "voice/customsounds.h"

#include "base/text.h"
#include "platform/platform.h"
#include "voice/sound/wav.h"

CustomSfx g_csfx;

static const int LONGEST_SECONDS = 10;
static const size_t LARGEST_WAV = 32 << 20; // ten seconds of eight channels at 192 kHz
static const size_t LARGEST_KEPT = LONGEST_SECONDS * sound::RATE * sizeof(int16_t), LARGEST_NAME = 1024;

static std::wstring folder() { return appDir() + L"/sounds"; }
static std::wstring fileOf(int sound, const wchar_t* ending) {
    return folder() + L"/" + std::to_wstring(sound) + ending;
}

// Returns nothing if the file can't be read or is too large, so that a film picked by mistake is not loaded.
static std::string readUpTo(const std::wstring& path, size_t largest) {
    WIN32_FILE_ATTRIBUTE_DATA file{};
    std::string bytes;
    // A nonzero high half means 4 GB or more, which the low half alone would hide.
    if (GetFileAttributesExW(path.c_str(), GetFileExInfoStandard, &file) && !file.nFileSizeHigh && file.nFileSizeLow &&
        file.nFileSizeLow <= largest)
        readFile(path, bytes);
    return bytes;
}

CustomSfx::Result CustomSfx::choose(int sound, const std::wstring& path) {
    const sound::Samples samples = sound::readWav(readUpTo(path, LARGEST_WAV), LONGEST_SECONDS);
    if (samples.empty()) return UNREADABLE;
    std::string bytes;
    // Low byte first, as loaded() expects: -2 is stored as FE FF.
    for (int16_t sample : samples) bytes += {char(sample), char(sample >> 8)};

    CreateDirectoryW(folder().c_str(), nullptr);
    if (!writeFile(fileOf(sound, L".pcm"), bytes)) return NOT_SAVED;
    const std::wstring nameFile = fileOf(sound, L".txt");
    // Without a slash, find_last_of gives npos, and adding 1 wraps to 0: the whole path is the
    // name.
    if (!writeFile(nameFile, U(path.substr(path.find_last_of(L"/\\") + 1))))
        DeleteFileW(nameFile.c_str()); // don't keep the name of the previous file
    std::lock_guard lock(m);
    sounds.erase(sound);
    return SAVED;
}

void CustomSfx::reset(int sound) {
    std::lock_guard lock(m);
    for (const wchar_t* ending : {L".pcm", L".txt"}) DeleteFileW(fileOf(sound, ending).c_str());
    sounds.erase(sound);
}

std::wstring CustomSfx::name(int sound) {
    std::lock_guard lock(m);
    return loaded(sound).name;
}

std::shared_ptr<const sound::Samples> CustomSfx::samples(int sound) {
    std::lock_guard lock(m);
    return loaded(sound).samples;
}

// The caller must hold the mutex and copy what it needs before releasing it, because erasing the
// entry ends the reference.
const CustomSfx::Own& CustomSfx::loaded(int sound) {
    // The entry stays even if no file is found, so a built-in sound costs only one look at the
    // disk.
    auto [entry, first] = sounds.try_emplace(sound);
    Own& own = entry->second;
    if (!first) return own;
    const std::string bytes = readUpTo(fileOf(sound, L".pcm"), LARGEST_KEPT);
    sound::Samples samples(bytes.size() / 2);
    if (samples.empty()) return own;
    // The low byte must be unsigned, or its sign would overwrite the high byte: FE 00 would become
    // -2, not 254.
    for (size_t i = 0; i < samples.size(); i++) samples[i] = int16_t(uint8_t(bytes[2 * i]) | bytes[2 * i + 1] << 8);
    own.samples = std::make_shared<sound::Samples>(std::move(samples));
    own.name = W(trim(readUpTo(fileOf(sound, L".txt"), LARGEST_NAME)));
    if (own.name.empty()) own.name = L"Custom sound";
    return own;
}
