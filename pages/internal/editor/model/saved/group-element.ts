/*
 * Turns groups into `<qzgroup>` elements and back, with their links gathered in one
 * `<linkedGroups>` element behind them. Reading compares names in lower case and goes through
 * `ensureGroup` by id, so groups and links fill the same objects. Attributes that no table here
 * names collect in `unread`, which writing puts back at the end of the tag.
 */
import { hvoEscapeXMLAttr, hvoEscapeXMLText } from '#common/utils/escaping.ts';
import type { QZ_Group } from '../QZ_Group.ts';
import type { QZ_GroupManager } from '../QZ_GroupManager.ts';
import { writeAttributes } from './markup.ts';

/** Takes over a group, or the links of groups, that stand in a saved page. False for any other element. */
export function readGroup(element: Element, manager: QZ_GroupManager): boolean {
  const name = element.localName.toLowerCase();
  if (name === 'linkedgroups') {
    // Links are found by their `group` attribute, whatever their tag is called.
    for (const link of element.querySelectorAll('[group]')) manager.ensureGroup(link.getAttribute('group') ?? '').link = link.textContent;
    return true;
  }
  const gid = element.getAttribute('id');
  // Without an id there is nothing to file the group under, so the caller gets false and keeps the
  // element as unread text.
  if (name !== 'qzgroup' || !gid) return false;
  applyGroup(element, manager.ensureGroup(gid));
  return true;
}

/** Writes the element of a group. With `noparent` it is written as an outermost one, as in a copy. */
export function writeGroup(group: QZ_Group, noparent = false): string {
  const { GROUPID, groupname, primary, interactJson, HIDE, locked, symbolid, size, parent, unread } = group;
  // Empty and false values are left out of the tag; only `id` and `parent` are always written.
  const start = writeAttributes({ id: GROUPID, ...(groupname && { name: groupname }), ...(primary && { primary }) });
  const interactions = interactJson && ` interactJson='${hvoEscapeXMLAttr(interactJson)}'`;
  const attributes = {
    ...(HIDE && { hide: HIDE }),
    ...(locked && { locked }),
    ...(symbolid && { symbol: true, symbolid }),
    ...(size && { size }),
    parent: noparent ? '' : parent,
  };
  return `<qzgroup${start}${interactions}${writeAttributes(attributes)}${unread}></qzgroup>`;
}

export function writeGroups({ groups }: QZ_GroupManager): string {
  const links = groups
    .filter(({ link }) => link)
    .map(({ GROUPID, link }) => `<linkgid group='${hvoEscapeXMLAttr(GROUPID)}'>${hvoEscapeXMLText(link)}</linkgid>`);
  return groups.map((group) => writeGroup(group)).join('') + (links.length > 0 ? `<linkedGroups>${links.join('')}</linkedGroups>` : '');
}

const texts = { name: 'groupname', interactjson: 'interactJson', symbolid: 'symbolid', parent: 'parent' } as const;
const flags = { primary: 'primary', hide: 'HIDE', locked: 'locked', size: 'size' } as const;

/** Gives a group what the element holds, all but the id. */
export function applyGroup(element: Element, group: QZ_Group): void {
  // Starts afresh, so applying twice does not double the unread attributes. Other values stay
  // where the element lacks their attribute.
  group.unread = '';
  for (const { name, value } of element.attributes) {
    const key = name.toLowerCase();
    // `symbol` is skipped because writing derives it from `symbolid`.
    if (Object.hasOwn(texts, key)) group.e2xml.setProperty(texts[key as keyof typeof texts], value);
    else if (Object.hasOwn(flags, key)) group.e2xml.setProperty(flags[key as keyof typeof flags], value === 'true');
    else if (key !== 'id' && key !== 'symbol' && key !== 'xmlns') group.unread += writeAttributes({ [name]: value });
  }
}
