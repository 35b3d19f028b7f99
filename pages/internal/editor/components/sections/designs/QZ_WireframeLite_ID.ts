import { pictureAddress } from '#common/media/picture-address.ts';
import { plainWords } from '#common/utils/plain-words.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { CompactComponent, CompactLayout } from '#editor/model/compact-form.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { withProperties } from '../../base/kind.ts';
import { type PaletteConfig, prototypeAction, rememberQuietly } from '../../base/library-frame.ts';
import { QZ_DesignFrame_ID } from './QZ_DesignFrame_ID.ts';

export { QZ_WireframeLite_IDQuickSettings } from './wireframe-toolbar.ts';

/** The most characters of the design that a request to change it holds. */
const longestDesign = 300_000;

/** Holds the wireframe of one screen, made of the controls that a page has too. */
export class QZ_WireframeLite_ID extends withProperties(QZ_DesignFrame_ID, {
  esize: { width: 390, height: 870 },
  text: 'WireframeLite',
  /** What the library panel showed last for this frame. */
  lastUIPack: '',
  lastPaletteTab: '',
  lastIconPack: '',
}) {
  override readonly kindTitle = 'WireframeLite';
  override readonly keepsTitle = true;
  override readonly hasPictures = false;
  protected override readonly words = {
    noun: 'wireframe',
    hint: 'Enter prompt to generate wireframe',
    changeHint: 'Prompt to modify current wireframe',
    similarHint: 'Describe the new screen (e.g. Contacts, Settings)',
  };
  /** The width of the screen that was drawn into it: what lies in it does not change that. */
  _pinnedFrameWidth = 0;
  /** Why the design could not be read the last time: "error", or "toolarge:" with the number of components and the size. */
  modifyDataFailure = '';

  override getModifyDesignData(): CompactLayout | undefined {
    this.modifyDataFailure = '';
    try {
      const design = super.getModifyDesignData();
      const { length } = JSON.stringify(design ?? '');
      if (length <= longestDesign) return design;
      this.modifyDataFailure = `toolarge:${design?.c?.length}:${length}`;
    } catch (error) {
      console.warn(error);
      this.modifyDataFailure = 'error';
    }
    return undefined;
  }

  /** Why there is nothing to change. */
  getModifyFailureMessage(): string {
    const [failure, count, size] = this.modifyDataFailure.split(':');
    if (failure === 'toolarge')
      return `This wireframe is too large for AI modify (${count} components, ${Math.round(Number(size) / 1000)}K of data - the limit is 300K).\n\nDelete or ungroup some elements, or generate a simpler screen, and try again.`;
    return failure === 'error'
      ? 'The wireframe could not be read for modification. See the browser console for details.'
      : "There is no wireframe content to modify yet. Use 'Generate wireframe' to create one first.";
  }

  override fittedSize(children: readonly QZ_Component[]) {
    const { width, height } = super.fittedSize(children);
    return { width: Math.ceil(this._pinnedFrameWidth) || width, height };
  }

  getPaletteConfig(): PaletteConfig {
    return {
      provider: 'wireframelite',
      title: plainWords(this.text) || 'WireframeLite',
      savedPack: this.lastUIPack || 'featured',
      savedTab: this.lastPaletteTab || 'components',
      ...prototypeAction((frames) => this.convertFramesToPrototype(frames)),
    };
  }

  /** The frame opens the library on it the next time. */
  rememberPalettePack(pack: string, tab?: string): void {
    rememberQuietly(this, tab === 'icons' ? 'lastIconPack' : 'lastUIPack', pack);
  }

  /** The icon library has put one of that set into it. */
  rememberIconPack(pack: string): void {
    this.rememberPalettePack(pack, 'icons');
  }

  rememberPaletteTab(tab: string): void {
    rememberQuietly(this, 'lastPaletteTab', tab);
  }

  /** The screen for a prototype, with the addresses of its pictures. */
  getPrototypeSource() {
    const design = this.getModifyDesignData();
    const withAddress = (component: CompactComponent) =>
      typeof component.iid === 'string' ? { ...component, iid: pictureAddress(component.iid) } : component;
    const { width, height } = this;
    return {
      title: plainWords(this.text),
      design: design && { ...design, c: design.c?.map(withAddress) },
      width: Math.trunc(width),
      height: Math.trunc(height),
    };
  }

  async convertFramesToPrototype(frames: readonly QZ_Component[]): Promise<void> {
    const screens = frames.filter(({ NAME }) => NAME === 'QZ_WireframeLite_ID');
    const maker = globalThis.qz_main?.editorController?.aiManagerController;
    if (screens.length === 0 || !maker?.makePrototypeFromSelection) return;
    const asked = screens.length > 1 ? `Convert these ${screens.length} wireframes into an` : 'Convert this wireframe into an';
    if (await confirm(`${asked} interactive prototype?`)) void maker.makePrototypeFromSelection(null, screens);
  }
}
