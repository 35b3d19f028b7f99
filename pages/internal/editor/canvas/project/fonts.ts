import { type FontChoice, fontFamilyOf, loadFonts, loadFontsAhead } from '#common/fonts/local-fonts.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { EditorController } from '../EditorController.ts';

/** In milliseconds: the page itself is not kept waiting. */
const fontTime = 400;
/** With fewer components the browser lays out all texts anew at once, whichever font comes. */
const many = 1000;

/** The fonts that the components of the project are written in. */
export const fontOperations = {
  /** Loads the font of a component, and records it among those that the project uses. */
  addFont(component: QZ_Component): void {
    const { fontType, isGoogleFontUsed = false } = component as FontChoice;
    if (!fontType) return;
    void loadFonts([fontFamilyOf({ fontType, isGoogleFontUsed })]);
    qz_main.fontController?.addUsedFont(fontType, isGoogleFontUsed);
  },

  /** Each font of a page once. */
  addFonts({ childComponents }: QZ_Page): void {
    const byFont = new Map(childComponents.data.map((component) => [Reflect.get(component, 'fontType'), component]));
    for (const component of byFont.values()) this.addFont(component);
  },

  /** Resolves when the letters of a page are there, or take long: whatever was laid out without them has to be laid out again. */
  async whenFontsCome({ childComponents }: QZ_Page): Promise<void> {
    const families = new Set(childComponents.data.map((component) => fontFamilyOf(component as FontChoice)));
    // Visitors have no menu that brings further fonts, and would wait longer for the first ones.
    const load = this.EDITOR && childComponents.size() > many ? loadFontsAhead : loadFonts;
    await Promise.race([load([...families]), new Promise((resolve) => setTimeout(resolve, fontTime))]);
  },
} satisfies ThisType<EditorController>;
