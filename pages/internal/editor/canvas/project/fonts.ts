import { type FontChoice, fontFamilyOf, loadFonts } from '#common/fonts/local-fonts.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import type { EditorController } from '../EditorController.ts';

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
} satisfies ThisType<EditorController>;
