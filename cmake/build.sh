# Where ccache is there, all working copies of the project share what it has compiled.
export CCACHE_BASEDIR=$PWD CCACHE_NOHASHDIR=1
# Without the first it keeps nothing that uses a precompiled header, without the second it reads that
# large file again for each source.
export CCACHE_SLOPPINESS=pch_defines,time_macros CCACHE_INODECACHE=1

# build PRESET [TARGET]: configures and builds, everything when no target is given. Only the tail of
# what was said is shown, and only on failure. Two at once in one folder would spoil each other's work,
# so the second waits.
build() {
  echo "Building $1"
  mkdir -p "build/$1"
  exec 8<"build/$1"
  flock 8
  # A build folder that was moved with the repository has to be configured afresh.
  if ! { { cmake --preset "$1" || cmake --fresh --preset "$1"; } &&
         cmake --build --preset "$1" ${2:+--target "$2"}; } >"build/$1/build.log" 2>&1; then
    tail -n 40 "build/$1/build.log" >&2
    echo "The build failed; build/$1/build.log has all of it." >&2
    exit 1
  fi
  exec 8<&-
}
