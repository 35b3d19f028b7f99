import {
  addCustomFamily,
  builtInFontId,
  defaultFont,
  type FontChoice,
  fontFamilyOf,
  isFontThere,
  isJost,
  isKnownFont,
  loadFonts,
  removeCustomFamily,
} from '#common/fonts/local-fonts.ts';
import { fetchWebFamilies } from '#common/fonts/web-fonts.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_CustomFont } from '#common/records/fonts.ts';
import { confirm } from '#common/widgets/questions.ts';
import { largestFont, noFont, type WebFamily } from '#contract/web-fonts.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import { assignVisibly } from '../../components/base/assign-visibly.ts';
import { editLetters } from '../../components/base/edit-letters.ts';
import { growToText } from '../../components/base/fitting-size.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { services } from '../../model/services.ts';
import { OneStep } from '../../model/undo/OneStep.ts';
import type { QZ_UndoDAO } from '../../model/undo/QZ_UndoDAO.ts';
import { filesOf } from '../../store/ProjectFiles.ts';
import { type FontTab, readFontXML, writeFontXML } from './collection.ts';
import { FontPanel, openFontMenu } from './FontPanel.ts';

export type ChosenFont = Required<FontChoice>;

/** The fonts of a project: those in use, those that were uploaded, and the directory of web fonts. */
export class FontController {
  currentFontType: FontTab = 'BuiltIn';
  /** The fonts of the project by their `fontType`, in the order of their first use. */
  private readonly usedFonts = new Map<string, ChosenFont>([[defaultFont, { fontType: defaultFont, isGoogleFontUsed: false }]]);
  /** The uploaded fonts by the name of their file, which is their family too. */
  readonly customFonts = new Map<string, QZ_CustomFont>();
  /** Missing until it is fetched. */
  directory: readonly WebFamily[] | undefined;
  private readonly variants = new Map<string, string>();
  private panel: FontPanel | undefined;

  constructor(readonly editor: EditorController) {
    this.currentFontType = readFontXML(this.stored).tab;
    for (const component of this.allComponents) {
      const { fontType, isGoogleFontUsed = false } = component as FontChoice;
      if (fontType) this.addUsedFont(fontType, isGoogleFontUsed);
    }
    this.readCollection();
  }

  /** The fonts in use that still exist. */
  get used(): ChosenFont[] {
    return [...this.usedFonts.values()].filter(isKnownFont);
  }

  addUsedFont(name: string, isWebFont: boolean): void {
    const isGoogleFontUsed = isWebFont || isJost(name);
    const fontType = isGoogleFontUsed ? fontFamilyOf({ fontType: name, isGoogleFontUsed }) : builtInFontId(name);
    if (!this.usedFonts.has(fontType)) this.usedFonts.set(fontType, { fontType, isGoogleFontUsed });
  }

  /** Lets the user choose the font of these components. */
  openPanel(anchor: HTMLElement, targets: readonly QZ_Component[], chosen?: () => void, tab?: FontTab): void {
    const [current, other] = new Set(targets.map((target) => (target as FontChoice).fontType));
    this.panel = new FontPanel(this, other ? undefined : current, (font) => {
      this.applyFont(font, targets);
      chosen?.();
    });
    this.panel.open(anchor, tab);
  }

  /** The family of a properties panel opens on the fonts in use, once there is a choice among them. */
  openUsed(anchor: HTMLElement, targets: readonly QZ_Component[]): void {
    this.openPanel(anchor, targets, undefined, this.used.length > 1 ? 'Used' : undefined);
  }

  /** The short way of the quick toolbar. */
  openMenu(anchor: HTMLElement, targets: readonly QZ_Component[]): void {
    openFontMenu(this, anchor, targets);
  }

  /** One undo step. */
  applyFont(font: ChosenFont, targets: readonly QZ_Component[]): void {
    const { fontType, isGoogleFontUsed } = font;
    const written = targets.filter((target) => 'fontType' in target);
    this.editor.stopEditingText();
    const undo = this.editor.page?.undo ?? [];
    const step = new OneStep();
    const family = fontFamilyOf(font);
    const isThere = isFontThere(family);
    const change = (component: QZ_Component) => {
      assignVisibly(component, 'fontType', fontType);
      Object.assign(component, { isGoogleFontUsed });
      if (isThere) growToText(component);
      // Should the window close before the letters come, the next one gives it the room for them.
      else component.lacksRoom = 'fontType';
    };
    const grown = editLetters(written, change, step);
    if (written[0]) this.editor.addFont(written[0]);
    if (isGoogleFontUsed) this.share();
    if (!isThere) void Promise.all([loadFonts([family]), grown]).then(() => this.growLate(fontType, written, undo, step));
  }

  /** Measures the texts in the letters that have come only now, unless their font was taken back or changed meanwhile. */
  private growLate(fontType: string, written: readonly QZ_Component[], undo: QZ_UndoDAO[], step: OneStep): void {
    const left = written.filter((component) => component.element.isConnected && (component as FontChoice).fontType === fontType);
    if (this.editor.page?.undo !== undo || !step.stands(undo) || left.length === 0) return;
    void editLetters(left, (component) => growToText(component), step, true);
  }

  /** Shows a tab, and stores the choice with the next save. */
  showTab(tab: FontTab): void {
    this.currentFontType = tab;
    this.keep();
  }

  async fetchDirectory(): Promise<void> {
    this.directory ??= await fetchWebFamilies();
  }

  /** Takes in what the project holds; fonts that this window knows already stay. */
  readCollection(): void {
    const { customFonts, webFamilies } = readFontXML(this.stored);
    for (const font of customFonts) this.register(font);
    for (const [family, variants] of webFamilies) {
      this.variants.set(family, variants);
      this.addUsedFont(family, true);
    }
  }

  /** The fonts that the project uses, and all uploaded ones: another page may have them. */
  getFontXML(): string {
    const families = this.used.filter(({ isGoogleFontUsed }) => isGoogleFontUsed);
    const webFamilies = new Map(families.map(({ fontType }) => [fontType, this.getGoogleFontVariants(fontType).join(',')]));
    return writeFontXML({ tab: this.currentFontType, customFonts: [...this.customFonts.values()], webFamilies });
  }

  getGoogleFontVariants(name: string): string[] {
    const stored = this.variants.get(name);
    return stored ? stored.split(',') : (this.directory?.find(({ family }) => family === name)?.variants ?? []);
  }

  /** This user brings a font into the project, by an upload or with pasted components. */
  addCustomFontHandler(font: QZ_CustomFont): void {
    if (this.register(font)) this.share();
  }

  /** A co-editor has done so. */
  takeCustomFont(font: QZ_CustomFont): void {
    if (this.register(font)) this.keep();
  }

  /** Rejects with a sentence for the user. */
  async upload(file: File): Promise<void> {
    const { id: projectid = '', company: clientid = '' } = this.editor.projectObj ?? {};
    if (this.customFonts.has(file.name)) throw new Error('The project already has a font of this name.');
    if (file.size > largestFont) throw new Error('A font file may have 10 MB at most.');
    await new FontFace('probe', await file.arrayBuffer()).load().catch(() => Promise.reject(new Error(noFont)));
    const id = await filesOf(this.editor).addFont(file);
    const known = { id, projectid, clientid, filename: file.name, filetype: file.type, filesize: file.size };
    const font = Object.assign(new QZ_CustomFont(), known, {
      creator: QZ_UserSession.isSignedIn() ? QZ_UserSession.getUser().username : null,
    });
    this.addCustomFontHandler(font);
    qz_main.rtc?.customFontSync('addcustomfont', font, false);
  }

  async deleteCustomFontHandler(name: string): Promise<void> {
    const detail = 'Note: Components using this font will revert to default on reopening project.';
    const question = `Do you want to permanently delete this custom font '${name}'?`;
    if (!services().INTEGRATION && !(await confirm(question, { detail, action: 'Delete', danger: true }))) return;
    const font = this.customFonts.get(name);
    if (!font) return;
    this.unregister(name);
    this.share();
    qz_main.rtc?.customFontSync('deletecustomfont', font, false);
    await filesOf(this.editor)
      .deleteFont(font)
      .catch((error) => console.warn(problemText(error)));
  }

  /** A co-editor has deleted it. */
  dropCustomFont(name: string): void {
    this.unregister(name);
    this.keep();
  }

  /** False when nothing changes. A font of this project is not displaced by another one of its name. */
  private register(font: QZ_CustomFont): boolean {
    const { filename, id } = font;
    const known = this.customFonts.get(filename ?? '');
    if (typeof filename !== 'string' || !/^[\w-]+$/.test(id ?? '')) return false;
    if (known && (known.id === id || known.projectid === this.editor.projectObj?.id)) return false;
    this.customFonts.set(filename, font);
    addCustomFamily(filename, async () => filesOf(this.editor).readFont(font));
    this.redrawWith(filename);
    return true;
  }

  private unregister(name: string): void {
    this.customFonts.delete(name);
    this.usedFonts.delete(name);
    removeCustomFamily(name);
    this.redrawWith(name);
  }

  private redrawWith(name: string): void {
    for (const component of this.allComponents) if ((component as FontChoice).fontType === name) component.render();
    this.panel?.renderNow();
  }

  private get allComponents(): QZ_Component[] {
    return QZ_PagePool.getPages().data.flatMap(({ childComponents }) => childComponents.data);
  }

  private get stored(): string {
    return this.editor.projectSections.get('qzfontcollection') ?? '';
  }

  private share(): void {
    this.editor.changeSection('qzfontcollection', this.getFontXML());
  }

  private keep(): void {
    this.editor.keepSection('qzfontcollection', this.getFontXML());
  }
}

declare global {
  interface QZ_Main {
    fontController?: FontController;
  }
}
