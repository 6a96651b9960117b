# The front door. CMake does the work; the build folders are build/ and build-asan/.
JOBS ?= $(shell nproc)
BUILD ?= build
ASAN_BUILD ?= build-asan

.PHONY: demo test asan bench format setup build clean

# A first build takes units of several sources, see QUILLON_UNITS in CMakeLists.txt.
units = $(if $(wildcard $(1)/CMakeCache.txt),,-DQUILLON_UNITS=ON)

setup:
	@tools/setup

# For daily work.
build: setup
	@cmake -S . -B $(BUILD) -G Ninja >/dev/null
	@cmake --build $(BUILD) -j $(JOBS)

# Without tests and benchmarks.
demo: setup
	@cmake -S . -B $(BUILD) -G Ninja $(call units,$(BUILD)) >/dev/null
	@cmake --build $(BUILD) -j $(JOBS) --target demo
	@$(BUILD)/examples/demo

test: setup
	@cmake -S . -B $(BUILD) -G Ninja $(call units,$(BUILD)) >/dev/null
	@cmake --build $(BUILD) -j $(JOBS)
	@ctest --test-dir $(BUILD) -j $(JOBS) --output-on-failure --no-tests=error

asan: setup
	@cmake -S . -B $(ASAN_BUILD) -G Ninja $(call units,$(ASAN_BUILD)) -DQUILLON_SANITIZE=ON >/dev/null
	@cmake --build $(ASAN_BUILD) -j $(JOBS)
	@ctest --test-dir $(ASAN_BUILD) -j $(JOBS) --output-on-failure --no-tests=error

# BENCH="name" runs only the benchmarks whose names contain it.
bench: build
	@tools/bench $(BUILD) $(BENCH)

format:
	@tools/setup format
	@git ls-files '*.h' '*.cpp' | xargs clang-format -i

clean:
	@rm -rf $(BUILD) $(ASAN_BUILD)
