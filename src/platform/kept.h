// A cache for what is costly to make and needed again in the next frame: laid-out texts, masks of shapes, scaled
// pictures. It has two halves. What is used moves into the newer one; when that is full, the older half is dropped and
// the newer one takes its place. While the user is away, the older half is dropped from time to time.
// A cache belongs to one thread. Its values have a member `bytes`.
#pragma once
#include <functional>
#include <unordered_map>
#include <utility>
#include <vector>

// For each cache of the calling thread, a function that drops its older half. Only the UI thread's are called: the
// caches of other threads end with the threads.
inline std::vector<std::function<void()>>& qv_cacheCleaners() {
    thread_local std::vector<std::function<void()>> all;
    return all;
}

template <typename Map>
class QvKept {
public:
    QvKept(size_t maxCount, size_t maxBytes) : maxCount_(maxCount), maxBytes_(maxBytes) {
        qv_cacheCleaners().push_back([this] { dropOlder(); });
    }
    QvKept(const QvKept&) = delete;

    // What find() and add() return is valid until the second call after that one.
    template <typename Key>
    typename Map::mapped_type* find(const Key& key) {
        if (auto it = newer_.find(key); it != newer_.end()) return &it->second;
        auto it = older_.find(key);
        if (it == older_.end()) return nullptr;
        auto node = older_.extract(it);
        makeRoom();
        bytes_ += node.mapped().bytes;
        return &newer_.insert(std::move(node)).position->second;
    }
    template <typename Key>
    typename Map::mapped_type& add(const Key& key) {
        makeRoom();
        return newer_.try_emplace(typename Map::key_type(key)).first->second;
    }
    void grew(typename Map::mapped_type& value, size_t bytes) { // call when a value takes so many more bytes
        value.bytes += bytes;
        bytes_ += bytes;
    }
    template <typename Test>
    void eraseIf(Test test) {
        std::erase_if(newer_, test);
        std::erase_if(older_, test);
    }

private:
    void makeRoom() {
        if (newer_.size() >= maxCount_ || bytes_ >= maxBytes_) dropOlder();
    }
    void dropOlder() {
        older_ = std::move(newer_);
        newer_ = Map();
        bytes_ = 0;
    }
    Map newer_, older_;
    size_t maxCount_, maxBytes_, bytes_ = 0; // the limits are for each half; bytes_: of the newer one
};
