import { startWindow } from '#common/start-window.ts';
import { readMemberLink, serviceOf, toApplication } from '#contract/member-links.ts';

startWindow();
const link = readMemberLink(location.href);
const open = document.querySelector('#open') as HTMLAnchorElement;
if (link) {
  Object.assign(open, { href: toApplication({ ...link, ...serviceOf(location) }), hidden: false });
  // If the system knows no such link, nothing happens, and this page stays.
  const attempt = Object.assign(document.createElement('iframe'), { src: open.href, hidden: true });
  document.body.append(attempt);
}
