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
  const [program = '', ...options] = openers[process.platform] ?? ['xdg-open'];
  const opener = spawn(program, [...options, href], { stdio: 'ignore', detached: true });
  opener.on('error', () => console.error(`There is no ${program} to show ${href} with`));
  opener.unref();
  return true;
}

/** None of them is a shell, for which an address could hold a command. */
const openers: Partial<Record<NodeJS.Platform, string[]>> = { darwin: ['open'], win32: ['rundll32', 'url.dll,FileProtocolHandler'] };
