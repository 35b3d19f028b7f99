#!/bin/sh
# install.sh NAME: sets up what lies beside it as the service at https://NAME, or updates it. For Debian and its kin, as root.
set -eu
name=${1:?"Usage: install.sh boards.example"}
name=${name#https://}
name=${name%/}
here=$(cd "$(dirname "$0")" && pwd)

command -v caddy >/dev/null || { apt-get update -q && apt-get install -y caddy; }
id quazel >/dev/null 2>&1 || useradd --system --home-dir /var/lib/quazel --shell /usr/sbin/nologin quazel
install -d -m 700 -o quazel -g quazel /var/lib/quazel /var/backups/quazel
# The other settings stay as whoever runs this has left them. Some hold passwords.
[ -e /etc/quazel.env ] || (umask 077 && printf 'QZ_ADDRESS=\n# QZ_MAIL_SERVER=smtps://name:password@mail.example\n' >/etc/quazel.env)
sed -i "s|^QZ_ADDRESS=.*|QZ_ADDRESS=https://$name|" /etc/quazel.env

if [ "$here" != /opt/quazel ]; then
  rm -rf /opt/quazel.new
  # Nothing of it is left for the next version to be unpacked into.
  mv "$here" /opt/quazel.new
  chown -R root:root /opt/quazel.new
  # Whoever has packed or unpacked it may have kept it from others.
  chmod -R u=rwX,go=rX /opt/quazel.new
  rm -rf /opt/quazel.old
  [ ! -e /opt/quazel ] || mv /opt/quazel /opt/quazel.old
  mv /opt/quazel.new /opt/quazel
fi
# Whoever serves other sites here has a file of their own, and takes our lines over.
if [ ! -e /etc/caddy/Caddyfile ] || grep -qE '127.0.0.1:8700|/usr/share/caddy' /etc/caddy/Caddyfile; then
  install -m 644 /opt/quazel/Caddyfile /etc/caddy/Caddyfile
else
  echo "Add the lines of /opt/quazel/Caddyfile to your /etc/caddy/Caddyfile."
fi
install -m 644 /opt/quazel/quazel.service /etc/systemd/system/quazel.service
systemctl daemon-reload
systemctl enable quazel
systemctl restart quazel caddy

echo "Quazel starts at https://$name"
# The first account is made with the link that the service prints.
for _ in 1 2 3 4 5 6 7 8 9 10; do
  # The link of an earlier start opens nothing any more.
  start=$(systemctl show --property InvocationID --value quazel)
  if journalctl "_SYSTEMD_INVOCATION_ID=$start" -o cat | grep -E 'runs at|Nobody has'; then break; fi
  sleep 1
done
