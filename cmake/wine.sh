# Runs 32-bit Windows programs on a 64-bit Debian 12, also where its kernel runs no 32-bit programs:
# wine, inside the processor emulator qemu. Sourced by ./run and ./test:
#
#   start_windows FOLDER        a new Windows whose registry says that the host lies in FOLDER; it
#                               is removed when the shell ends
#   start_screen                a screen in memory, unless $DISPLAY names one; before start_windows
#   wine PROGRAM.exe ARGUMENTS  runs a program there; windows show if $DISPLAY names a screen
#
# $wine_seconds limits its time, and $wine_locale, as de_DE, is its user's language.
#
# Nothing is installed, and no rights are needed. Debian's packages are unpacked into a cache folder,
# once for all working copies, because installing wine would bring media libraries along.

wine_packages="qemu-user/bookworm-backports wine64 fonts-wine libz-mingw-w64
  $(printf '%s:i386 ' wine32 libwine libc6 libgcc-s1 libfreetype6 libpng16-16 zlib1g libbrotli1 \
    libfontconfig1 libexpat1 libudev1 libunwind8 liblzma5 libx11-6 libxext6 libxcb1 libxau6 \
    libxdmcp6 libbsd0 libmd0)"
# Count the folder's name up when the packages or what is done with them change.
wine_cache=${XDG_CACHE_HOME:-$HOME/.cache}/lumetra/wine-1
wine_root=$wine_cache/root
wine_programs=$wine_root/usr/lib/wine

# The machine's own mirror, asked with lists of our own: its apt knows neither i386 nor the
# backports, and the qemu of bookworm itself takes a minute to start each process.
download_wine() {
  local apt=$1 mirror
  mirror=$(apt-get indextargets --no-release-info --format '$(RELEASE) $(REPO_URI)' |
    awk '$1 == "bookworm" && !found++ {print $2}')
  [ "$mirror" ] || { echo "apt knows no mirror of Debian 12 (bookworm)."; return 1; }
  mkdir -p "$apt"/{lists/partial,cache,packages}
  touch "$apt/status"
  printf "deb [arch=amd64,i386 signed-by=/usr/share/keyrings/debian-archive-keyring.gpg] %s %s main\n" \
    "$mirror" bookworm "$mirror" bookworm-backports >"$apt/sources.list"
  local own=(-qq -o Dir::Etc::SourceList="$apt/sources.list" -o Dir::Etc::SourceParts=/dev/null
    -o Dir::State::Lists="$apt/lists" -o Dir::State::Status="$apt/status" -o Dir::Cache="$apt/cache"
    -o APT::Architectures::=amd64 -o APT::Architectures::=i386 -o Acquire::Retries=3)
  apt-get "${own[@]}" update
  (cd "$apt/packages" && apt-get "${own[@]}" download $wine_packages)
}

unpack_wine() {
  local package only
  mkdir -p "$wine_root/usr/lib"
  ln -s usr/lib "$wine_root/lib"
  for package in "$1"/*.deb; do
    [[ $package = */qemu-user_* ]] && only=./usr/bin/qemu-i386 || only=.
    dpkg --fsys-tarfile "$package" | tar -x --keep-directory-symlink -C "$wine_root" $only
  done
  # The 64-bit server needs no emulator and serves 32-bit programs as well.
  mv "$wine_programs/wineserver64" "$wine_programs/wineserver"
  rm "$wine_programs/wine64"
  # Wine starts each process through a preloader if there is one, so the kernel need not know qemu.
  cat >"$wine_programs/wine-preloader" <<'END'
#!/bin/sh
root=${0%/usr/lib/wine/*}
exec "$root/usr/bin/qemu-i386" -L "$root" "$@"
END
  chmod +x "$wine_programs/wine-preloader"
}

use_windows_folder() {
  export WINEPREFIX=$1 WINEARCH=win32 WINEDEBUG=${WINEDEBUG:--all} WINELOADERNOEXEC=1
  # No offers to download add-ons, no entries in the user's menus, no debugger that waits.
  export WINEDLLOVERRIDES="mscoree,mshtml,winemenubuilder.exe,winedbg.exe="
}

wine() {
  LC_ALL=${wine_locale:-C}.UTF-8 timeout --foreground "${wine_seconds:-0}" \
    "$wine_programs/wine-preloader" "$wine_programs/wine" "$@"
}

stop_wine() {
  "$wine_programs/wineserver" --kill || true
  "$wine_programs/wineserver" --wait
}

# The Windows of which each run gets a copy.
make_first_windows() {
  local wine_seconds=300
  use_windows_folder "$wine_cache/windows"
  trap stop_wine EXIT
  mkdir -p "$WINEPREFIX/drive_c/windows/system32"
  cp "$wine_root/usr/i686-w64-mingw32/lib/zlib1.dll" "$WINEPREFIX/drive_c/windows/system32"
  DISPLAY="" wine wineboot --init
  # Without a screen, windows exist and are not drawn.
  wine reg add 'HKCU\Software\Wine\Drivers' /v Graphics /d x11,null /f
  echo disable >"$WINEPREFIX/.update-timestamp"
}

prepare_wine() {
  mkdir -p "${wine_cache%/*}"
  {
    flock 9
    [ ! -e "$wine_cache/ready" ] || return 0
    echo "Unpacking wine into $wine_cache" >&2
    rm -rf "$wine_cache"
    # In the background, since a shell that is asked for its result does not stop at errors.
    (
      set -e -o pipefail
      download_wine "$wine_cache/apt"
      unpack_wine "$wine_cache/apt/packages"
      rm -r "$wine_cache/apt"
      make_first_windows
    ) >"$wine_cache.log" 2>&1 9>&- &
    wait $! || give_up_windows "$wine_cache.log"
    touch "$wine_cache/ready"
  } 9>"$wine_cache.lock"
}

give_up_windows() {
  tail -n 20 "$1" >&2
  echo "Windows programs cannot be run on this machine; the reason is above." >&2
  exit 1
}

# It ends by itself when the last program has left it.
start_screen() {
  [ -z "${DISPLAY:-}" ] || return 0
  local number
  read -r number < <(Xvfb -displayfd 1 -terminate 10 -nolisten tcp -screen 0 1024x768x24 2>/dev/null)
  export DISPLAY=:$number
}

start_windows() {
  local wine_seconds=300 host
  host=$(realpath "$1")
  prepare_wine
  use_windows_folder "$(mktemp -d "$wine_cache/run-XXXXXX")"
  trap 'stop_wine; rm -rf "$WINEPREFIX"' EXIT
  # The system's own files are only read, so links to them do.
  cp -a "$wine_cache/windows"/{*.reg,.update-timestamp,dosdevices} "$WINEPREFIX"
  cp -al "$wine_cache/windows/drive_c" "$WINEPREFIX"
  # The first program starts those that stay in the background and hold its output open.
  {
    "$wine_programs/wineserver" --persistent=60 &&
      wine reg add 'HKLM\Software\Brindle Computer, Inc.\Lumetra' /v LMSysDir /d "Z:${host//\//\\}" /f
  } >"$WINEPREFIX/start.log" 2>&1 </dev/null || give_up_windows "$WINEPREFIX/start.log"
}
