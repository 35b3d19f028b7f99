/*
 * Gives each library picture an address computed from its pack and file name whenever `svgURL` is
 * read.
 */
import { assetURL, isProduction } from './asset-addresses.ts';
import { nullText, record } from './record.ts';

/** A picture of a library: its file name, label, category and pack. */
const entry = { id: nullText, n: nullText, l: nullText, c: nullText, svgIconPackType: nullText, tags: nullText };

/** @public */
export class QZ_SvgIconData extends record(entry, {
  svgURL: ({ svgIconPackType: pack, n: file }) =>
    globalThis.QZ_ISMAS ? `images/library/svg/${pack}/${file}` : assetURL.cdn(`svg/${pack}/${file}`),
}) {}

/** @public */
export class QZ_SvgShapeData extends record(entry, {
  // For example, "a_qzdynamic.svg" of "pack" lies in "shapes/pack/thumb", in the store build as in
  // production.
  svgURL({ svgIconPackType: pack, n: file }) {
    const folder = file?.includes('_qzdynamic.svg') ? `shapes/${pack}/thumb` : `shapes/${pack}`;
    if (globalThis.QZ_ISMAS) return `images/library/${folder}/${file}`;
    // Outside production the address leaves out "thumb", even for a "_qzdynamic.svg" file.
    return isProduction() ? assetURL.cdn(`${folder}/${file}`) : assetURL.production(`shapes/${pack}/${file}`);
  },
}) {}
