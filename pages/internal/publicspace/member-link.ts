import { startWindow } from '#common/start-window.ts';
import { readMemberLink, serviceOf, toApplication } from '#contract/member-links.ts';

startWindow();
const link = readMemberLink(location.href);
const open = document.querySelector('#open') as HTMLAnchorElement;
if (link) {
  Object.assign(open, { href: toApplication({ ...link, ...serviceOf(location) }), hidden: false });
  // Where the system knows no such link, this page stays as it is.
  const attempt = Object.assign(document.createElement('iframe'), { src: open.href, hidden: true });
  document.body.append(attempt);
}
