#!/bin/sh
# install.sh NAME: sets up what lies beside it as the service at https://NAME, or updates it. For Debian and its kin, as root.
# install.sh NAME BACKUP [ADDRESS …]: the same, with all that a folder of the backups has, but for the accounts of these addresses, which are
# closed. It is also the way back on the same server.
set -eu
name=${1:?"Usage: install.sh boards.example [BACKUP [ADDRESS …]]"}
name=${name#https://}
name=${name%/}
backup=${2:+$(cd "$2" && pwd)}
[ -z "$backup" ] || [ -e "$backup/service.db" ] || { echo "$backup is no backup: it has no service.db." >&2; exit 1; }
here=$(cd "$(dirname "$0")" && pwd)
data=/var/lib/quazel
[ -e /opt/quazel ] && isNew= || isNew=yes

# Ours until somebody adds a site of their own: the file that came with Caddy, and the one that we once put in its place.
caddyfile=/etc/caddy/Caddyfile
isOurs() {
  [ -e $caddyfile ] || return 0
  cmp -s $caddyfile /opt/quazel/Caddyfile && return 0
  dpkg-query --show --showformat='${Conffiles}' caddy 2>/dev/null | grep -q "$caddyfile $(md5sum <$caddyfile | cut -d' ' -f1)"
}
isOurs && caddyIsOurs=yes || caddyIsOurs=

# An older Caddy falls to whoever opens and resets requests, and so does that of Debian 12: its makers' own packages are current, and stay so.
caddyIsCurrent() { command -v caddy >/dev/null && dpkg --compare-versions "$(caddy version | sed 's/^v//; s/[ +-].*//')" ge 2.8; }
if ! caddyIsCurrent; then
  key=/usr/share/keyrings/caddy-stable.asc
  list=/etc/apt/sources.list.d/caddy-stable.list
  source=https://dl.cloudsmith.io/public/caddy/stable
  command -v curl >/dev/null || { apt-get update -q && apt-get install -y curl ca-certificates; } || true
  if curl -fsSL --proto =https --connect-timeout 15 --max-time 60 -o $key.new $source/gpg.key; then
    mv $key.new $key
    chmod 644 $key
    echo "deb [signed-by=$key] $source/deb/debian any-version main" >$list
    { apt-get update -q && DEBIAN_FRONTEND=noninteractive apt-get install -y -o Dpkg::Options::=--force-confold caddy; } || rm $list
  fi
  command -v caddy >/dev/null || { apt-get update -q && apt-get install -y caddy; }
  caddyIsCurrent || echo "This Caddy is older than 2.8, and anybody can overload it: install a newer one, as https://caddyserver.com/docs/install says." >&2
fi
id quazel >/dev/null 2>&1 || useradd --system --home-dir $data --shell /usr/sbin/nologin quazel
install -d -m 700 -o quazel -g quazel $data /var/backups/quazel
# The settings stay as whoever runs this has left them. Some hold passwords.
[ -e /etc/quazel.env ] || [ -z "$backup" ] || [ ! -e "$backup/quazel.env" ] || install -m 600 "$backup/quazel.env" /etc/quazel.env
[ -e /etc/quazel.env ] || (umask 077 && printf 'QZ_ADDRESS=\n# QZ_MAIL_SERVER=smtps://name:password@mail.example\n' >/etc/quazel.env)
sed -i "s|^QZ_ADDRESS=.*|QZ_ADDRESS=https://$name|" /etc/quazel.env

if [ "$here" != /opt/quazel ]; then
  rm -rf /opt/quazel.new
  # Nothing of it is left for the next version to be unpacked into.
  mv "$here" /opt/quazel.new
  chown -R root:root /opt/quazel.new
  # Whoever has packed or unpacked it may have kept it from others.
  chmod -R u=rwX,go=rX /opt/quazel.new
  if [ -z "$backup" ] && [ -e $data/service.db ]; then
    /opt/quazel.new/quazel.sh backup || { echo "Without a backup nothing is updated: the service goes on as it was." >&2; exit 1; }
  fi
  rm -rf /opt/quazel.old
  [ ! -e /opt/quazel ] || mv /opt/quazel /opt/quazel.old
  mv /opt/quazel.new /opt/quazel
fi
ln -sf /opt/quazel/quazel.sh /usr/local/bin/quazel

if [ -n "$backup" ]; then
  systemctl stop quazel 2>/dev/null || true
  if [ -e $data/service.db ]; then
    before=$data.$(date +%Y-%m-%d-%H%M%S)
    mv $data "$before"
    echo "What was here until now lies in $before"
  fi
  install -d -m 700 -o quazel -g quazel $data
  cp -r "$backup/." $data
  chown -R quazel:quazel $data
  # Whoever has left since then stays out.
  shift 2
  /opt/quazel/quazel.sh close-again "${before:-}" "$@" ||
    echo "Whoever was closed since the backup was made is let in again: quazel close them anew." >&2
fi

# A Caddyfile of their own only gets the two lines that import ours, where it can take them.
install -D -m 644 -t /etc/caddy/quazel /opt/quazel/caddy/options /opt/quazel/caddy/site
# Caddy takes such options once: those in a Caddyfile of their own count.
[ -n "$caddyIsOurs" ] || ! grep -qE '^\s*servers\b' $caddyfile || sed -i '/^servers {/,/^}/d' /etc/caddy/quazel/options
tryCaddyfile() {
  { cat && printf '\nimport quazel/site\n'; } >$caddyfile.new
  if caddy validate --config $caddyfile.new --adapter caddyfile >/dev/null 2>&1; then cat $caddyfile.new >$caddyfile; else false; fi
}
if [ -n "$caddyIsOurs" ]; then
  install -m 644 /opt/quazel/Caddyfile $caddyfile
elif ! grep -qE '127\.0\.0\.1:8700|quazel/site' $caddyfile; then
  { printf '{\n\timport quazel/options\n}\n' && cat $caddyfile; } | tryCaddyfile ||
    sed '0,/{/s//{\n\timport quazel\/options/' $caddyfile | tryCaddyfile ||
    echo "Add the lines of /opt/quazel/Caddyfile to your $caddyfile."
  rm $caddyfile.new
fi
memory=$(awk '/^MemTotal/ { print int($2 / 4096) }' /proc/meminfo)
install -d /etc/systemd/system/caddy.service.d
sed "/^Environment/s/MEMORY/$memory/" /opt/quazel/caddy.conf >/etc/systemd/system/caddy.service.d/quazel.conf
install -D -m 644 /opt/quazel/fail2ban.conf /etc/fail2ban/filter.d/quazel.conf
install -m 644 /opt/quazel/quazel.service /etc/systemd/system/quazel.service
systemctl daemon-reload
systemctl enable quazel
systemctl restart quazel caddy

[ -z "$isNew" ] || echo "Below $name runs what people paste on boards: it should be a domain of its own, not one below that of your other sites,
as browsers would send their cookies with what such a page asks of them."
echo "Quazel starts at https://$name"
# The first account is made with the link that the service prints. A small server takes its time.
for _ in $(seq 120); do
  # The link of an earlier start opens nothing any more.
  start=$(systemctl show --property InvocationID --value quazel)
  if journalctl "_SYSTEMD_INVOCATION_ID=$start" -o cat | grep -E 'runs at|Nobody has'; then exit; fi
  sleep 1
done
echo "It does not answer yet: journalctl -u quazel says why." >&2
exit 1
