import { QZ_ImageManager, QZ_ProjectManager } from '#common/managers.ts';
import { fileOf } from '#common/media/data-file.ts';
import { forgetParameter } from '#common/utils/addresses.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { PaintObject } from '#contract/paint-object.ts';
import { isRecord, parsedJSON } from '#contract/plain-data.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import type { QZ_ImageComp } from '../components/pictures/QZ_ImageComp.ts';
import { compressForAI, compressIds, createIdMappings } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { builders } from './builders.ts';
import { notShown, tellLack } from './fill-component.ts';
import { envelopeOf } from './stored-actions.ts';

/** Content that the AI has made, from whichever side it comes. A builder says which other fields it reads. */
export interface Envelope {
  /** Chooses the builder. */
  readonly aitype: string;
  /** The class of the component that is to be made. */
  readonly comp?: string;
  readonly data?: Readonly<Record<string, unknown>>;
  readonly [field: string]: unknown;
}

/** How long an imported component has to find its size, in milliseconds. */
const settlingTime = 500;

/** Brings onto the page what the AI has made. `aiTools` answers the one of an editor. */
export class AIToolsController {
  /** Several things are being made, which come onto the page together. @public */
  _multiBoardMode = false;
  private lastImported: QZ_Component | null = null;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(readonly editor: EditorController) {}

  /** The address of a picture that the user has chosen. */
  tempimage = '';

  /** Shows the panel of one of the AI tools, such as "generate_image". */
  async openToolType(key: string): Promise<void> {
    (await this.editor.use('aiToolPanels'))?.openToolType(key);
  }

  /**
   * Takes the picture at `tempimage` into the library of the project, and shows it there. A picture that is selected first shows it too.
   * Answers whether it is stored.
   */
  async applyImage(): Promise<boolean> {
    const { editor, tempimage: url } = this;
    const [selected] = editor.getSelectedComponents();
    const picture = url.startsWith('data:') ? fileOf(url) : await fetchPicture(url);
    const library = await editor.use('imageController');
    const file = new File([picture], 'aiimage.png', { type: picture.type });
    const stored = await library?.addFiles([file], ['image'])[0];
    if (stored && selected?.NAME === 'QZ_ImageComp' && !selected.transformLock) {
      library?.selectImageExec(stored.image, [selected as QZ_ImageComp]);
    }
    if (stored) library?.showLibrary();
    return stored !== undefined;
  }

  /** Answers the new components once they are on the page, which need not show. All that a builder does is one undo step. */
  async showResults(gdata: Envelope, page = this.editor.page): Promise<readonly QZ_Component[]> {
    const build = Object.hasOwn(builders, gdata.aitype) ? builders[gdata.aitype] : undefined;
    if (!build) throw new Error(notShown);
    if (!page) return [];
    await this.editor.loadPage(page);
    const { frame } = gdata.data ?? {};
    // What was deleted meanwhile needs no answer.
    if (frame && !page.getComponentByCID(String(frame))) return [];
    const made = await build(this, gdata, page);
    tellLack(gdata);
    return made;
  }

  /** Makes components of a screen that was copied from a wireframe, and saves them. `text` is what stands behind `PAINT_TAG`. */
  async pasteWireframeScreen(text: string): Promise<void> {
    const { paint, sketchy }: Readonly<Record<string, unknown>> = Object(parsedJSON(text));
    const isWhole = ({ container }: PaintObject) => isRecord(container?.bounds) && isRecord(container.styles);
    const paintObjects = Array.isArray(paint) ? (paint as PaintObject[]).filter(isWhole) : [];
    if (paintObjects.length === 0) return display_ActionIndicator('Nothing to paste');
    display_ActionIndicator('Pasting wireframe...');
    const made = await this.showResults({ aitype: 'importfromextension', paintObjects, isSketchy: sketchy === true });
    if (made.length > 0) this.editor.saveUnasked();
  }

  /** Copies what is selected as a model reads it, for the console of developers. @public */
  async debug_modifyai(): Promise<void> {
    const { page, selectedItems } = this.editor;
    const components = page?.groupManager.componentsOf(this.editor.withContents(selectedItems)) ?? [];
    if (components.length === 0) return;
    const layout = compressForAI(components);
    await copyToClipBoard4(JSON.stringify(compressIds(layout, createIdMappings(layout))));
  }

  /** Shows what another program has stored for this board. Whatever comes of it, that happens once. */
  async importMCPAction(): Promise<void> {
    const { MCPACTION: action } = qz_main;
    const { projectObj } = this.editor;
    if (!action || !projectObj) return;
    const stored = await QZ_ProjectManager.getGPTActionObj(action, projectObj.id);
    qz_main.MCPACTION = null;
    forgetParameter('mcpaction');
    const envelope = stored && envelopeOf(stored);
    if (envelope) await this.showResults(envelope);
    else display_ActionIndicator(stored ? 'This version cannot show what was made for this board.' : missing, 6000);
  }

  /** Brings the last of several components that come one after another into view. Whoever presses something meanwhile keeps the view. */
  noteImportedComp(component: QZ_Component | null): void {
    if (!component) return;
    this.lastImported = component;
    addEventListener('pointerdown', this.keepView, { capture: true, once: true, signal: this.editor.lifetime });
    this.showLastSoon();
  }

  private readonly keepView = () => clearTimeout(this.timer);

  /** Shows the last import once the view rests: while it still glides to the free place, the browser would add this way to that one. */
  private showLastSoon(): void {
    const { canvas } = this.editor;
    const seen = () => `${canvas.holder.scrollLeft} ${canvas.holder.scrollTop}`;
    const before = seen();
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      if (seen() !== before) return this.showLastSoon();
      const { lastImported } = this;
      this.lastImported = null;
      removeEventListener('pointerdown', this.keepView, { capture: true });
      if (lastImported?.onPage === this.editor.page && lastImported) this.editor.scrollToComponent(lastImported);
    }, settlingTime);
  }
}

async function fetchPicture(url: string): Promise<Blob> {
  const { data, mimeType } = await QZ_ImageManager.downloadImageGenUI(url, 'aiimage');
  return new Blob([Uint8Array.fromBase64(data)], { type: mimeType });
}

const missing = 'What was made for this board is no longer there.';

export type ComponentBuilder = (tools: AIToolsController, gdata: Envelope, page: QZ_Page) => Promise<readonly QZ_Component[]>;

declare module '../canvas/EditorController.ts' {
  interface EditorController {
    aiToolsController?: AIToolsController;
  }
}

declare global {
  interface QZ_Main {
    /** What another program has stored for this board, until it was asked for. */
    MCPACTION?: string | null;
  }
}
