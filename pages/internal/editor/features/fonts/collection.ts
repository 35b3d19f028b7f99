/*
 * Turns the stored font XML of a project into a `Collection` and back. Uploaded and web fonts
 * share the element `qzfont` and are told apart by their flags; writing puts the uploaded ones
 * first.
 */
import { QZ_CustomFont, writeCustomFont } from '#common/records/fonts.ts';
import { attributesOf, parseMarkup, writeAttributes } from '../../model/saved/markup.ts';

/**
 * The keys are what the XML stores, the values are the labels on the tabs.
 */
export const fontTabs = { Used: 'Used', BuiltIn: 'Built-in', Google: 'Web' };
export type FontTab = keyof typeof fontTabs;

/** The fonts of a project, as its XML holds them. */
export interface Collection {
  readonly tab: FontTab;
  readonly customFonts: readonly QZ_CustomFont[];
  /** The names of their variants, with commas between them, by family. */
  readonly webFamilies: ReadonlyMap<string, string>;
}

export function readFontXML(xml: string): Collection {
  const root = parseMarkup(xml).firstElementChild;
  // Attributes are looked up in lower case. Elements without a family are dropped.
  const fonts = Array.from(root?.querySelectorAll('qzfont') ?? [], attributesOf).filter(({ fontfamily }) => fontfamily);
  // A missing root gives an empty name. That, like `toString`, is no own key of `fontTabs` and
  // becomes `BuiltIn`.
  const tab = (root && attributesOf(root).selectedfonttab) ?? '';
  return {
    tab: Object.hasOwn(fontTabs, tab) ? (tab as FontTab) : 'BuiltIn',
    customFonts: fonts
      .filter(({ iscustomfont }) => iscustomfont === 'true')
      .map(({ customfontid: id, fontfamily: filename, projectid, clientid }) =>
        Object.assign(new QZ_CustomFont(), { id, filename, projectid, clientid }),
      ),
    webFamilies: new Map(
      fonts.filter((font) => font.isgooglefont === 'true').map(({ fontfamily = '', variants = '' }) => [fontfamily, variants]),
    ),
  };
}

export function writeFontXML({ tab, customFonts, webFamilies }: Collection): string {
  const web = Array.from(
    webFamilies,
    ([fontFamily, variants]) => `<qzfont${writeAttributes({ fontFamily, isGoogleFont: true, iscustomfont: false, variants })} ></qzfont>`,
  );
  return `<qzfontcollection selectedfonttab="${tab}">${[...customFonts.map(writeCustomFont), ...web].join('')}</qzfontcollection>`;
}
