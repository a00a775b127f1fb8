# For ./run and web/serve, which start the programs in the folder $bin.

# tell NAME SETTINGS...: the value of a setting, wherever it was set
tell() { "$bin/kerbside-server" "${@:2}" --tell "$1"; }

answers() { (exec 3<>"/dev/tcp/127.0.0.1/$1") 2>/dev/null; }

# is_service PORT: whether a game server's service answers there, and not some other program
is_service() {
  (exec 3<>"/dev/tcp/127.0.0.1/$1" && printf 'GET /ping HTTP/1.0\r\n\r\n' >&3 && timeout 3 grep -q '"ok":true' <&3) 2>/dev/null
}

# is_others PORT...: whether another person's program listens on one of them. People's accounts have numbers from 1000 on. A
# server that runs under a lower one was set up for everybody.
is_others() {
  local ports
  printf -v ports '|%04X' "$@"
  awk -v ports=":(${ports:1})$" -v own=$UID \
    '$2 ~ ports && $4 == "0A" && $8 >= 1000 && $8 != own { found = 1 } END { exit !found }' /proc/net/tcp
}

started=()  # by process: the words of its start
# start NAME PORT LOG COMMAND...: returns when it answers there
start() {
  ! answers "$2" || { echo "Port $2 is taken, so the $1 can't start. End what runs there, or choose other ports."; return 1; }
  "${@:4}" > "$3" 2>&1 &
  started[$!]=$(printf '%q ' "$@")
  until answers "$2"; do
    kill -0 $! 2>/dev/null || { echo "The $1 doesn't start:"; tail -n 5 "$3"; return 1; }
    sleep 0.1
  done
}

# was_killed PROGRAM: whether a program that has ended was killed or has crashed, rather than ended by itself
was_killed() {
  wait "$1"
  [ $? -gt 128 ]
}

# stay: returns when a program that was started has ended. One that was killed or has crashed starts again.
stay() {
  local program
  while sleep 1; do
    for program in "${!started[@]}"; do  # "wait -n" would miss one that dies while another one starts
      ! kill -0 "$program" 2>/dev/null || continue
      was_killed "$program" || return 0
      eval "set -- ${started[$program]}"
      unset "started[$program]"
      echo "The $1 was killed or has crashed, and starts again. What it said is in $3.crashed."
      mv "$3" "$3.crashed"
      start "$@" || return 0
    done
  done
}
