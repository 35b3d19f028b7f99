import { spawn } from 'node:child_process';

/** Opens an http, https or mailto address in the user's own browser; false when it is none of these. */
export function openInSystemBrowser(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, username, href } = new URL(address);
  if (!['http:', 'https:', 'mailto:'].includes(protocol) || username) return false;
  return openWithSystem(href);
}

/** Opens an address in whatever the system has for it. Nothing that a page names comes here unchecked. */
export function openWithSystem(href: string): true {
  const opener = spawn('xdg-open', [href], { stdio: 'ignore', detached: true });
  opener.on('error', () => console.error(`There is no xdg-open to show ${href} with`));
  opener.unref();
  return true;
}
