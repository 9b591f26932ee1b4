// What rooms above the core keep with an open calculator, an object of each type.
#pragma once

#include <memory>
#include <typeindex>
#include <utility>
#include <vector>

class Attached {
public:
    Attached() = default;
    Attached(const Attached&) = delete;
    Attached& operator=(const Attached&) = delete;
    // The newest ends first, as it may lean on those before it.
    ~Attached() {
        while (!parts_.empty()) {
            const auto last = std::move(parts_.back());
            parts_.pop_back();
        }
    }

    // Made when it is first asked for. It stays in its place.
    template <class T>
    T& get() {
        return part<T>();
    }
    template <class T>
    const T& get() const {
        return part<T>();
    }

private:
    template <class T>
    T& part() const {
        for (const auto& [type, kept] : parts_)
            if (type == typeid(T)) return *static_cast<T*>(kept.get());
        const auto made = std::make_shared<T>();
        parts_.emplace_back(typeid(T), made);
        return *made;
    }

    mutable std::vector<std::pair<std::type_index, std::shared_ptr<void>>> parts_;
};
