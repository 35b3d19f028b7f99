/*
 * Turns the names of the icon set into library pieces, built on first use and then kept.
 */
import { designIconNames, iconCategory, iconSlug, iconTags } from '../drawing/icons.ts';
import { anchoredItem, type LibraryPiece } from './builders.ts';

export function iconItem(name: string): LibraryPiece {
  const icon = iconSlug(name);
  // Only `els` is taken from this piece, so its key and label can stay empty.
  const { els } = anchoredItem('', '', (s) => {
    const side = Math.round(0.14 * s);
    return [{ type: 'icon', icon, w: side, h: side, color: '#111111' }];
  });
  return { key: `icon:${icon}`, label: icon.replaceAll('-', ' '), group: iconCategory(icon), tags: iconTags(icon), els };
}

let icons: readonly LibraryPiece[] = [];

/** The icons as pieces; none until their set has loaded. */
export function iconPieces(): readonly LibraryPiece[] {
  // An empty list is not kept as the answer: each call asks again until there are names.
  if (icons.length === 0) icons = designIconNames().map(iconItem);
  return icons;
}
