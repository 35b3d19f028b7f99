import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import { outerText, parseMarkup } from '../../model/saved/markup.ts';
import type { EditorController } from '../EditorController.ts';
import { takeFidelityType } from '../input/drawing.ts';

/** The sections of the project XML that belong to features, such as the grid or the fonts. Each is one element, named in lower case. */
export const sectionOperations = {
  /** The user changes a section: it is saved with the project, and co-editors get it whole. An empty text takes it away. */
  changeSection(name: string, xml: string): void {
    if (!this.EDITOR || !this.keepSection(name, xml)) return;
    qz_main.rtc?.sectionSync(name, xml);
    QZ_ChangeManager.CHANGED(true);
  },

  /** A co-editor has changed a section. */
  takeSection(name: string, xml: string): void {
    // The kit travels as a section, but is stored among the settings.
    if (name === 'fidelity') takeFidelityType(this, parseMarkup(xml).textContent ?? '');
    else if (this.keepSection(name, xml)) tellSection(this, name);
  },

  /** False when nothing changes. A text that is not this one element is refused: it would become part of the project. */
  keepSection(name: string, xml: string): boolean {
    if (xml === '') return this.projectSections.delete(name);
    const element = parseMarkup(xml).firstElementChild;
    if (element?.localName.toLowerCase() !== name || ['page', 'settings', 'qzproject'].includes(name)) return false;
    const before = this.projectSections.get(name);
    return this.projectSections.set(name, outerText(element)).get(name) !== before;
  },
} satisfies ThisType<EditorController>;

export function tellSection(editor: EditorController, name: string): void {
  for (const { sections } of editor.features) sections?.[name]?.(editor.projectSections.get(name) ?? '');
}
