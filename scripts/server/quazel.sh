#!/bin/sh
# "quazel" on the server, as root: who has an account there, whose ends, and a backup at any time. It works as the service's own user.
set -eu
here=$(dirname "$(readlink -f "$0")")
[ "$(id -u)" = 0 ] || { echo "Only root can do this: sudo quazel $*" >&2; exit 1; }
# A backup has the settings too.
install -T -m 600 -o quazel -g quazel /etc/quazel.env /var/lib/quazel/quazel.env
cd /
exec runuser -u quazel -- env QZ_DATA=/var/lib/quazel QZ_BACKUP=/var/backups/quazel "$here/bin/node" "$here/node/administrate.js" "$@"
