import { md5 } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { QZ_Global } from '../QZ_Global.ts';

/** The value of a query parameter; without a value the empty text, without the parameter null. */
export function getParameterByName(name: string, url = location.href): string | null {
  return new URLSearchParams(/\?([^#]*)/.exec(url)?.[1]).get(name);
}

/** Tells whether the page's address says `name=1`, and removes it from the address: true only once. */
export function consumeUrlFlag(name: string): boolean {
  if (getParameterByName(name) !== '1') return false;
  forgetParameter(name);
  return true;
}

/** Removes a query parameter from the page's address, so that the window does not act on it again when it is reloaded. */
export function forgetParameter(name: string): void {
  const address = new URL(location.href);
  address.searchParams.delete(name);
  history.replaceState(history.state, '', address);
}

/** The address of a person's picture; without an e-mail address the empty text. */
export function get_gravatar(email: string | null | undefined, size = 80): string {
  if (!email) return '';
  return `${QZ_Global.websiteURL()}userProfileImage.jsp?userName=${getMD5(email)}&imageSize=${size}&email=${email}`;
}

export function getMD5(text: string): string {
  return bytesToHex(md5(utf8ToBytes(text)));
}

/** Whether boards have short addresses, "board/" or "wire/" and the project's id: a service on this machine has none. */
export function urlRewrite(): boolean {
  return !QZ_Global.getAppDomain().includes('localhost');
}

/**
 * The link that opens a project for its members, the open one at its open page. A file on this machine has none, and visitors have that of
 * their own window.
 */
export function projectShareURL(project = openProject()): string {
  if (qz_main.PUBLIC) return location.href;
  if (!project?.id) return '';
  const isOpen = project.id === openProject()?.id;
  const isBoard = project.drawingType === 'mindcove' || (isOpen && qz_main.IDEAMODE);
  const [shortPath, page] = isBoard ? ['board', 'mindcove-editor.jsp'] : ['wire', 'editor.jsp'];
  const path = urlRewrite() ? `${shortPath}/${project.id}` : `${page}?projectid=${project.id}`;
  return `${QZ_Global.getAppDomain()}/${path}${isOpen && !isBoard ? location.hash : ''}`;
}

const openProject = (): { id: string; drawingType: string } | null | undefined =>
  qz_main.FILEMODE ? undefined : qz_main.editorController?.projectObj;

/** The link that opens a workspace for its members. */
export const spaceShareURL = (id: string): string => `${QZ_Global.serverURL()}#/space/${encodeURIComponent(id)}`;

/** The base address of a companion application, without a slash at its end. */
export function getIframeHost(name: 'app' | 'sitemap' | 'styleguide' | 'pairloom' | 'glossmark'): string {
  return QZ_Global[`${name}URL`]().replace(/\/$/, '');
}

/** The web address that was entered, with "http://" in front where it names no scheme; undefined for any other scheme. */
export function webAddress(entered: string): string | undefined {
  const text = entered.trim();
  // A port is no scheme.
  const address = /^[a-z][a-z0-9+.-]*:(?!\d+([/?#]|$))/i.test(text) ? text : `http://${text}`;
  const url = URL.canParse(address) ? new URL(address) : undefined;
  return url && /^https?:$/.test(url.protocol) ? url.href : undefined;
}
