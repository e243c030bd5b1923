# Read by the scripts at the root: gets what a build needs and builds a preset.

packages=(g++ cmake ninja-build pkg-config libopenni-dev openni-utils libgtest-dev libgmock-dev libbenchmark-dev
  libflann-dev default-jdk-headless libopenni-java)

install_packages() {
  local missing=() package
  for package in "${packages[@]}"; do
    [ "$(dpkg-query -W -f '${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
  done
  [ ${#missing[@]} -eq 0 ] && return
  echo "Installing ${missing[*]}"
  local root=()
  [ "$(id -u)" -eq 0 ] || root=(sudo)
  "${root[@]}" apt-get update -qq
  "${root[@]}" env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends "${missing[@]}" >/dev/null
}

# Reads a build's output. A terminal gets the progress on one line; elsewhere it is said once that there is work.
show_progress() {
  local line said=
  while IFS= read -r line; do
    [[ $line == \[*\]\ Building* ]] || continue
    if [ -t 1 ]; then
      printf '\r\e[KBuilding %s' "${line%% *}"
    elif [ -z "$said" ]; then
      echo "Building"
      said=yes
    fi
  done
  if [ -t 1 ]; then printf '\r\e[K'; fi
}

# build PRESET [TARGET...]: says nothing but how far it is and what is wrong. Needs pipefail.
build() {
  local preset=$1 log
  shift
  log=$(mktemp)
  if ! { cmake --preset "$preset" && cmake --build --preset "$preset" ${1:+--target "$@"}; } 2>&1 |
    tee "$log" | show_progress; then
    cat "$log"
    rm "$log"
    return 1
  fi
  rm "$log"
}
