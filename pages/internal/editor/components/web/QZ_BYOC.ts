import { offersAI } from '#common/utils/ai.ts';
import type { LinkHolder } from '../../features/preview/PreviewController.ts';
import './web.css';
import { nothing } from 'lit';
import { defaultFont, fontFamilyOf } from '#common/fonts/local-fonts.ts';
import { icon } from '#common/icons.ts';
import { mergePlainWords } from '#common/utils/merge-words.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { edits, settled } from '#common/widgets/fields/edit.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { Pressable } from '../../model/QZ_Component.ts';
import { renderFollowers } from '../../model/render-queue.ts';
import { checkBox, html, PropertiesPanel, QuickToolbar, QZ_Component, toolButton, withProperties } from '../base/kind.ts';
import { type BlockContent, blockFrame, blockMarkup, fillBlockFrame, storedText } from './block-frame.ts';

/** HTML that others wrote is full of links that lead nowhere yet. */
const leading = 'a[href]:not([href=""], [href^="#"])';

const block = {
  tailwindVersion: '3' as '3' | 'none',
  fontType: defaultFont,
  isGoogleFontUsed: false,
  /** Sanitised HTML, encoded. */
  text: '',
  esize: { width: 520, height: 320 },
};

/** A piece of the user's own HTML, shown in a frame. */
export class QZ_BYOC extends withProperties(QZ_Component, block) implements LinkHolder {
  override readonly kindTitle = 'Custom HTML';
  override readonly hiddenControls = ['text'];
  byocLoaded = false;
  /** Whether the block is edited in place: the frame then keeps what the user writes. */
  isEdited = false;

  get embedLoaded(): boolean {
    return this.byocLoaded;
  }

  get frame(): HTMLIFrameElement | null {
    return this.element.querySelector('iframe');
  }

  get content(): BlockContent {
    return { markup: blockMarkup(this.text), hasUtilities: this.tailwindVersion === '3', family: fontFamilyOf(this) };
  }

  /** Whether the user may still change it, as after a dialog that was open for long. A user who may not is told. */
  mayStillChange(): boolean {
    const isOpen = this.onPage !== null && qz_main.editorController?.EDITOR === true;
    if (!isOpen) display_ActionIndicator('This HTML can no longer be changed here.');
    return isOpen;
  }

  /**
   * Stores as one step what the user has made of `first`; what others have saved since then stays. HTML that cannot be made harmless is not
   * stored, which the user is told.
   */
  saveHTML(markup: string, first = this.content.markup): 'saved' | 'unchanged' | 'refused' {
    if (!this.mayStillChange()) return 'refused';
    try {
      const text = storedText(mergePlainWords(first, markup, this.content.markup));
      if (text === this.text) return 'unchanged';
      this.e2xml.addPropSingle('text', text);
      return 'saved';
    } catch (error) {
      console.error(error);
      display_ActionIndicator('This HTML could not be checked, and was not saved');
      return 'refused';
    }
  }

  override async openEditor(editor: EditorController): Promise<void> {
    const blocks = await editor.use('byocController');
    if (this.text) blocks?.contentEditor.startEditor(this);
    else await blocks?.openSamples(this);
  }

  /** The frame hears nothing of the pointer. */
  linkAt({ clientX, clientY }: MouseEvent): string | undefined {
    const { frame } = this;
    const page = frame?.contentDocument;
    if (!frame || !page) return undefined;
    const { left, top, width } = frame.getBoundingClientRect();
    const scale = width / frame.offsetWidth || 1;
    const link = page.elementFromPoint((clientX - left) / scale, (clientY - top) / scale)?.closest(leading);
    return link?.getAttribute('href') ?? undefined;
  }

  /** Nor has it the keys. */
  override pressables(): Pressable[] {
    const { frame } = this;
    const { left, top, width } = frame?.getBoundingClientRect() ?? new DOMRect();
    const scale = width / (frame?.offsetWidth ?? 0) || 1;
    return [...(frame?.contentDocument?.querySelectorAll(leading) ?? [])].flatMap((link, item) => {
      // In the middle of one that goes on in the next line there may be none of it.
      const [own] = link.getClientRects();
      if (!own) return [];
      const place = { left: left + own.left * scale, top: top + own.top * scale };
      return { role: 'link', words: link.textContent, box: { ...place, width: own.width * scale, height: own.height * scale }, item };
    });
  }

  override draw() {
    if (this.byocLoaded) queueMicrotask(this.fill);
    const hint = html`<div class="qzEmbedHint qzBlockHint">${icon('code', 'large')}Double-click to choose a sample or write HTML</div>`;
    return [blockFrame(this.fill), this.text ? nothing : hint];
  }

  /** Runs again whenever the frame loads anew, as it does after its element was moved. */
  private readonly fill = async (): Promise<void> => {
    if (this.frame && !this.isEdited) await fillBlockFrame(this.frame, this.content).catch(reportError);
    const isFirst = !this.byocLoaded;
    this.byocLoaded = true;
    // Until now drawing has left it to this, also when it was given other HTML meanwhile.
    if (isFirst) return this.fill();
    // Its links are known from now on.
    renderFollowers(this);
    qz_main.editorController?.checkLoaded();
  };
}

const written = { toText: String, toValue: String, isWords: true };

export class QZ_BYOCSettings extends PropertiesPanel<QZ_BYOC> {
  override controls() {
    const [block, other] = this.components;
    if (!block) return [];
    const { editor } = this;
    const code = {
      value: block.content.markup,
      stored: () => block.content.markup,
      write: (markup: string) => block.onPage !== null && block.saveHTML(markup),
    };
    // Leaving the field has stored it already.
    const save = () => block.mayStillChange() && display_ActionIndicator('HTML code saved successfully');
    const chooseFont = async ({ currentTarget }: Event) =>
      (await editor.use('fontController'))?.openPanel(currentTarget as HTMLElement, this.components);
    const utilities = {
      value: this.value('tailwindVersion') === '3',
      write: (isOn: boolean) => this.property('tailwindVersion').write(isOn ? '3' : 'none'),
    };
    return [
      !other &&
        html`<textarea class="qz-field qz-scroll is-wide block-code" aria-label="HTML" placeholder="Paste HTML" rows="8" spellcheck="false"
            .value=${settled(code, written)} @focus=${edits(code, written)}></textarea>
          <button class="qz-btn is-wide" @click=${save}>Save HTML</button>
          <button class="qz-btn" @click=${async () => (await editor.use('byocController'))?.openBYOCeditor(block)}>Code editor</button>
          <button class="qz-btn" @click=${async () => (await editor.use('byocController'))?.openSamples(block)}>Samples</button>
          ${canGenerate(editor) ? html`<button class="qz-btn is-wide" @click=${() => generate(editor)}>Generate with AI</button>` : nothing}`,
      checkBox('Tailwind CSS classes', utilities, { width: 'wide' }),
      html`<button class="qz-field is-wide" aria-label="Font family" aria-haspopup="dialog" @click=${chooseFont}>
        <span class="qz-grow qz-clip">${fontFamilyOf(block)}</span>${icon('chevron-right')}
      </button>`,
    ];
  }
}

/** A board shows no full panel unless it is asked to. */
export class QZ_BYOCQuickSettings extends QuickToolbar<QZ_BYOC> {
  override controls() {
    const [block, other] = this.components;
    const open = async () => block && (await this.editor.use('byocController'))?.openBYOCeditor(block);
    const { editor } = this;
    return [
      !other && toolButton('Code editor', 'code', open),
      !other && canGenerate(editor) && toolButton('Generate with AI', 'sparkles', () => void generate(editor)),
    ];
  }
}

const canGenerate = (editor: EditorController) => offersAI() && editor.hasFeature('aiToolPanels');

/** What comes goes into the block that is selected then. */
const generate = async (editor: EditorController) => (await editor.use('aiToolPanels'))?.openToolType('generate_block');
