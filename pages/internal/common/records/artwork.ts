import { assetURL, isProduction } from './asset-addresses.ts';
import { record, text } from './record.ts';

/** A picture of a library: its file name, label, category and pack. */
const entry = { id: text, n: text, l: text, c: text, svgIconPackType: text, tags: text };

/** @public */
export class QZ_SvgIconData extends record(entry, {
  svgURL: ({ svgIconPackType: pack, n: file }) =>
    globalThis.QZ_ISMAS ? `images/library/svg/${pack}/${file}` : assetURL.cdn(`svg/${pack}/${file}`),
}) {}

/** @public */
export class QZ_SvgShapeData extends record(entry, {
  svgURL({ svgIconPackType: pack, n: file }) {
    const folder = file?.includes('_qzdynamic.svg') ? `shapes/${pack}/thumb` : `shapes/${pack}`;
    if (globalThis.QZ_ISMAS) return `images/library/${folder}/${file}`;
    return isProduction() ? assetURL.cdn(`${folder}/${file}`) : assetURL.production(`shapes/${pack}/${file}`);
  },
}) {}
