/*
 * Indexes the styles and number formats of an .ods file by name and works out how a cell of a
 * given style looks. The constructor fills both indexes, and a later part replaces an earlier
 * style of the same name. A lookup walks from the style up through its parents, so the nearest
 * value wins. Looks are worked out on first request and then shared by the cells that use the same
 * style.
 */
import type { SheetCellStyle } from '#contract/powerups/spreadsheet.ts';
import { all } from './parts.ts';
import { type Look, plain } from './read-looks.ts';

const ofStyle = 'urn:oasis:names:tc:opendocument:xmlns:style:1.0';
const ofTable = 'urn:oasis:names:tc:opendocument:xmlns:table:1.0';
const ofNumber = 'urn:oasis:names:tc:opendocument:xmlns:datastyle:1.0';
const ofLook = 'urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0';

/** The styles of an .ods file, which build on each other. */
export class DocumentStyles {
  private readonly styles = new Map<string, Element>();
  private readonly formats = new Map<string, Element>();
  private readonly looks = new Map<string, Look>();

  constructor(parts: readonly Element[]) {
    for (const part of parts) {
      // Names are looked up with their namespace, so the prefix that a file chooses for it does
      // not matter.
      for (const style of all(part, 'style')) this.styles.set(style.getAttributeNS(ofStyle, 'name') ?? '', style);
      for (const kind of ['number-style', 'percentage-style', 'currency-style'])
        for (const style of all(part, kind)) this.formats.set(style.getAttributeNS(ofStyle, 'name') ?? '', style);
    }
  }

  /** Whether a sheet of this style shows. */
  isHidden(name: string): boolean {
    const [properties] = this.propertiesOf(name, 'table-properties');
    return properties?.getAttributeNS(ofTable, 'display') === 'false';
  }

  lookOf(name: string): Look {
    const known = this.looks.get(name);
    if (known) return known;
    const chain = this.chainOf(name);
    // The format comes from the nearest style that names one, so a style that only sets a colour
    // keeps the format of its parent.
    const format = chain.map((style) => style.getAttributeNS(ofStyle, 'data-style-name')).find(Boolean);
    const look = { format: this.formatOf(format ?? ''), style: this.styleOf(name) };
    this.looks.set(name, look);
    return look;
  }

  /** A style, and those that it builds on. */
  private chainOf(name: string): Element[] {
    const chain: Element[] = [];
    // Ends at a parent that is not in the index. The check for a style already in the chain stops
    // parents that name each other in a circle, which would otherwise loop for good.
    for (let style = this.styles.get(name); style && !chain.includes(style); ) {
      chain.push(style);
      style = this.styles.get(style.getAttributeNS(ofStyle, 'parent-style-name') ?? '');
    }
    return chain;
  }

  private propertiesOf(name: string, kind: string): Element[] {
    return this.chainOf(name).flatMap((style) => [...style.children].filter(({ localName }) => localName === kind));
  }

  private formatOf(name: string): Look['format'] {
    const style = this.formats.get(name);
    const number = style && all(style, 'number')[0];
    if (!style || !number) return plain.format;
    // Decimals count as fixed only if the least number of places equals the most or is not given:
    // 2 and 2 give two decimals, while 2 and 0 leave the option out.
    const [most, least] = ['decimal-places', 'min-decimal-places'].map((each) => number.getAttributeNS(ofNumber, each));
    const currency = all(style, 'currency-symbol')[0]?.textContent;
    const options = {
      ...(most !== null && (least === null || least === most) && { decimals: Number(most) }),
      ...(number.getAttributeNS(ofNumber, 'grouping') === 'true' && { separator: true }),
      ...(currency && { currency }),
    };
    return Object.keys(options).length > 0 ? { kind: 'number', options } : plain.format;
  }

  private styleOf(name: string): SheetCellStyle | undefined {
    // Goes from the style itself to its parents and takes the first value that is present, even an
    // empty one.
    const first = (kind: string, attribute: string) =>
      this.propertiesOf(name, kind)
        .map((each) => each.getAttributeNS(ofLook, attribute) ?? each.getAttributeNS(ofStyle, attribute))
        .find((value) => value !== null);
    // Lets through six hex digits after a "#" and drops other values, such as "transparent".
    const colorIn = (value = '') => (/^#[\dA-F]{6}$/i.test(value ?? '') ? value : undefined);
    const color = colorIn(first('text-properties', 'color') ?? '');
    const ground = colorIn(first('table-cell-properties', 'background-color') ?? '');
    const align = { start: 'left', left: 'left', center: 'center', end: 'right', right: 'right' }[
      first('paragraph-properties', 'text-align') ?? ''
    ];
    // Holds only what differs from a plain cell: black text, an underline of "none" and an
    // unlisted alignment such as "justify" leave no key.
    const style: SheetCellStyle = {
      ...(first('text-properties', 'font-weight') === 'bold' && { fontWeight: 'bold' }),
      ...(first('text-properties', 'font-style') === 'italic' && { fontStyle: 'italic' }),
      ...(/^(?!none)./.test(first('text-properties', 'text-underline-style') ?? '') && { textDecoration: 'underline' }),
      ...(color && color !== '#000000' && { color }),
      ...(ground && { backgroundColor: ground }),
      ...(align && { textAlign: align }),
      ...(first('table-cell-properties', 'wrap-option') === 'wrap' && { textWrap: true }),
    };
    // No keys at all become undefined, so that a plain cell carries no empty style object.
    return Object.keys(style).length > 0 ? style : undefined;
  }
}
