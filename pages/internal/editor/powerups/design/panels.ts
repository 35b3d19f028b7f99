/*
 * Supplies the controls for designs outside the canvas: the page size, the example prompts, and
 * the options of the prompt field. A choice made there is kept in the toolbar until a request is
 * built from it, and forget clears it. Laying a page out anew takes its own way to the AI source,
 * with the wanted size in place of the present one; other requests go through the base class with
 * some fields added.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { preset, type SizePreset } from '#contract/powerups/design.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import type { GeneratingRequest } from '../../components/base/GeneratingToolbar.ts';
import { AttachingToolbar } from '../base/AttachingToolbar.ts';
import { menuTool, PowerUpPanel } from '../base/PowerUpToolbar.ts';
import type { Design } from './Design.ts';
import { openSizeMenu, type PageFormat, pageSizeText } from './formats.ts';
import type { QZ_Design_ID } from './QZ_Design_ID.ts';

/** The size of the page that shows. */
export function sizeButton(design: Design, look: string): unknown {
  const { page, format } = design;
  // Undefined without a page. The preset is named only if the page has a known format, since
  // otherwise width and height alone describe it.
  const present = page && { w: page.w, h: page.h, ...(format && { preset: format.key }) };
  const open = ({ currentTarget }: Event) =>
    openSizeMenu(currentTarget as HTMLElement, present, (format) => design.change('resizePage', format), design.presets);
  return html`<button class=${look} aria-label="Page size" aria-haspopup="dialog" @click=${open}>
    ${icon('aspect-ratio')}${format?.label ?? (page ? pageSizeText(page) : 'Size')}
  </button>`;
}

/** Prompts to begin with, each in a format of its own. */
export type Examples = readonly (readonly [label: string, words: string, preset: string])[];

export const examplesTool = (examples: Examples, take: (words: string, format: SizePreset | undefined) => void): unknown => {
  // The format is looked up when the example is chosen, and take has to accept undefined for a key
  // without a preset.
  const item = ([label, words, key]: Examples[number]) => ({ label, hint: words, run: () => take(words, preset(key)) });
  return menuTool('Example prompts', 'bulb', examples.map(item));
};

export class QZ_Design_IDSettings extends PowerUpPanel<QZ_Design_ID> {
  override controls() {
    // A second component means that several are selected, and then there is no single page size to
    // show.
    const [design, other] = this.components;
    return [design && !other ? sizeButton(design, 'qz-btn is-wide') : ''];
  }
}

const examples: Examples = [
  ['Invitation', 'An invitation to our summer party in the garden, Saturday at 5 pm', 'invitation'],
  ['Post about an offer', 'A post about an offer: 20 % off everything until Sunday', 'square'],
  ['Story for an event', 'A story for a concert, with place and time', 'story'],
  ['Title slide', 'The first slide of a talk about our plans for next year', 'presentation'],
  ['Poster', 'A poster that looks for helpers for the book sale', 'poster'],
];

export class QZ_Design_IDQuickSettings extends AttachingToolbar<QZ_Design_ID> {
  /** The format of the example that was taken, for a design that has no size yet. */
  private examplePreset: SizePreset | undefined;
  /**
   * The size chosen for laying the page out anew. It is apart from the design's present size,
   * which stays as it is while the user chooses.
   */
  private target: PageFormat | undefined;
  protected override readonly attaching = {
    label: 'Attach a design or sketch to recreate',
    words: 'Make a design like the attached picture',
  };

  override controls() {
    const [design, other] = this.components;
    return [design && !other ? sizeButton(design, 'qz-btn is-plain') : ''];
  }

  /**
   * Resizing asks for nothing but the target size. An existing design gets the images toggle
   * alone, and a new one also the examples and the attachment.
   */
  protected override promptOptions(isNew: boolean, isResized = false): unknown {
    if (isResized) return this.targetSize();
    const images = this.canIllustrate && !qz_main.FILEMODE ? this.imagesToggle() : '';
    if (!isNew) return images;
    // Remembers the format along with the words, because requestFields needs it later, when the
    // request is built.
    const take = (words: string, format: SizePreset | undefined) => {
      this.examplePreset = format;
      this.suggest(words);
    };
    return [examplesTool(examples, take), this.attachTool(), images];
  }

  /** The format in which the page is laid out anew. */
  private targetSize(): unknown {
    const [design] = this.components;
    const { target } = this;
    const pick = (format: PageFormat) => {
      this.target = format;
      // The choice is a plain field, so the button shows the new size only after this.
      this.renderNow();
    };
    const open = ({ currentTarget }: Event) => openSizeMenu(currentTarget as HTMLElement, target, pick, design?.presets);
    return html`<button class="qz-btn is-plain" aria-label="New size" aria-haspopup="dialog" @click=${open}>
      ${icon('aspect-ratio')}${target ? (preset(target.preset)?.label ?? pageSizeText(target)) : 'Choose a size'}
    </button>`;
  }

  protected override send(design: QZ_Design_ID, ...[mode, prompt, signal]: GeneratingRequest): Promise<unknown> {
    // Only the new layout is handled here; the other modes keep the behaviour of the base class.
    if (mode.type !== 'resizeai') return super.send(design, mode, prompt, signal);
    const { eid, NAME, generatedContent: present, page } = design;
    // Stops before anything is sent, as the request below cannot be built without a width and
    // height.
    if (!this.target) throw new Error('Choose the new size first.');
    const { w, h } = this.target;
    // An empty prompt gets a default instruction, while userPrompt keeps what the user really
    // typed, even if that is nothing.
    const told = { prompt: prompt || 'Lay it out anew', userPrompt: prompt, relayout: true, modify: true };
    // Without an AI source the call is skipped and the promise resolves to undefined.
    return Promise.resolve(
      aiSource()?.generateAIComp({ ...told, present: present as never, page: { id: page?.id, w, h } }, eid, NAME, signal),
    );
  }

  protected override requestFields(prompt: string, isConversion: boolean): object {
    const { examplePreset, components } = this;
    // The size of an example counts only while the first component has no page, so it cannot
    // override one that was already chosen. The id is empty because there is no page yet to name.
    const size = examplePreset && !components[0]?.page ? { page: { id: '', w: examplePreset.w, h: examplePreset.h } } : {};
    const images = this.enableImages && this.canIllustrate && { enableImages: true };
    // A conversion gets the base fields alone. Where a condition fails, false is spread, which
    // adds no field.
    return { ...super.requestFields(prompt, isConversion), ...(!isConversion && { ...size, ...images }) };
  }

  /**
   * Both choices belong to one request; left in place, they would set the size of the next one
   * too.
   */
  protected override forget(): void {
    super.forget();
    this.examplePreset = undefined;
    this.target = undefined;
  }
}
