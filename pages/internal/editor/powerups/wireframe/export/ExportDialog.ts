/*
 * Turns a wireframe into text for another tool and shows the result in a dialog, where it is
 * copied at once and can be copied again. The controller's `output` decides what the dialog shows:
 * the format cards while it is undefined, the result and its buttons once it is set. Picking a
 * format makes the output, then sets its labels, then copies it. The other fields hold the wording
 * of the moment, so a change to them appears only after a redraw.
 */
import './export-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { isCopied } from '#common/utils/clipboard.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { fetchPictures } from '../../base/fetch-pictures.ts';
import { type FormatCard, formatCards } from '../../base/format-cards.ts';
import { downloadText } from '../../base/PowerUpToolbar.ts';
import type { QZ_Wireframe_ID } from '../QZ_Wireframe_ID.ts';
import { layers } from './layers.ts';
import { screenOfComponent } from './of-component.ts';
import { outlineTree, prompt } from './outline.ts';
import { paint } from './paint.ts';

/** One text for another tool. */
export interface WireframeOutput {
  readonly label: string;
  /** Which of the help texts says how to use it. */
  readonly help?: Help;
  readonly content: string;
  /** The content is only to be pasted: nobody reads it or keeps it as a file. */
  readonly clipboardOnly?: boolean;
  /** How many pictures have not come in time. */
  readonly missing?: number;
}

interface Format extends FormatCard {
  /**
   * May answer at once or with a promise; undefined means that there is no output to show.
   */
  make(wireframe: QZ_Wireframe_ID): Promise<WireframeOutput | undefined> | WireframeOutput | undefined;
}

/**
 * Some of these read `this.label`, so `make` has to be called on its format and not passed around
 * as a bare function.
 */
const formats: readonly Format[] = [
  {
    label: 'Wireframe project',
    hint: 'Components to edit, pasted into a page',
    icon: 'layout',
    // The screen is laid out once to find the addresses of its pictures, and painted only after
    // they were fetched, so that the pictures can go into the content.
    async make(wireframe) {
      const shown = screenOfComponent(wireframe);
      if (!shown) return undefined;
      const addresses = layers(shown.screen, shown.options).nodes.flatMap(({ shapes }) =>
        shapes.flatMap((note) => (note.k === 'image' && note.src ? note.src : [])),
      );
      const pictures = await fetchPictures(addresses, 'wireframe');
      // A picture used twice has its address in the list twice, so distinct ones are counted:
      // three uses of two addresses with one picture fetched make 1 missing, not 2.
      const missing = new Set(addresses).size - pictures.size;
      return {
        label: this.label,
        help: 'editor',
        content: paint(shown.screen, { ...shown.options, pictures }),
        clipboardOnly: true,
        missing,
      };
    },
  },
  {
    label: 'Figma',
    hint: 'A drawing to paste right onto a page',
    icon: 'brand-figma',
    make: (wireframe) => forFigma(wireframe, 'Figma', 'figma', true),
  },
  {
    label: 'Figma plugin',
    hint: 'Frames, texts and shapes as JSON',
    icon: 'code',
    make: (wireframe) => forFigma(wireframe, 'Figma plugin', 'figmaPlugin', false),
  },
  {
    label: 'Outline',
    hint: 'What is where, as a list',
    icon: 'list',
    make(wireframe) {
      const shown = screenOfComponent(wireframe);
      return shown && { label: this.label, content: outlineTree(layers(shown.screen, shown.options)) };
    },
  },
  {
    label: 'Prompt',
    hint: 'For an AI tool that writes code',
    icon: 'sparkles',
    make(wireframe) {
      const shown = screenOfComponent(wireframe);
      return shown && { label: this.label, help: 'prompt', content: prompt(shown.screen, shown.options) };
    },
  },
];

async function forFigma(wireframe: QZ_Wireframe_ID, label: string, help: Help, isSVG: boolean): Promise<WireframeOutput | undefined> {
  // Without a controller `made` is undefined, and the format ends like one that has no output.
  const made = await (await wireframe.editor.use('exportController'))?.figmaTextOf(wireframe, isSVG);
  return made && { label, help, content: made.text, clipboardOnly: true, missing: made.missing };
}

const paste = () => html`<kbd>${/Mac|iPhone|iPad/.test(navigator.platform) ? '⌘V' : 'Ctrl+V'}</kbd>`;

/**
 * Functions, so that each text is built when it is drawn. The keys also form the `Help` type,
 * which ties every `help` of an output to a text that exists.
 */
const helps = {
  editor: () => html`Open a page of a wireframe project and press ${paste()}. Each widget becomes a component there.`,
  figma: () => html`Open a page in Figma and press ${paste()}. Its words, boxes and lines can be edited there.`,
  figmaPlugin: () => html`Open a Figma plugin that reads nodes as JSON, and press ${paste()} there.`,
  prompt: () => html`Press ${paste()} in a tool that builds applications from a description.`,
} as const;
type Help = keyof typeof helps;

/** Hands a screen over to other tools, as text to copy or a file to download. */
export class QZ_WireframeExportController {
  /**
   * Also serves as a token: work that waited compares it with the output it began with, and gives
   * up when they differ.
   */
  output: WireframeOutput | undefined;
  private stats = '';
  private pill = '';
  private isWarning = false;
  private copyLabel = 'Copy';
  private problem = '';
  private isBusy = false;
  private dialog: Dialog<void> | undefined;

  constructor(private readonly wireframe: QZ_Wireframe_ID) {}

  open(): Promise<void> {
    return openDialog({
      title: 'Export the wireframe',
      width: 560,
      // Runs for each drawing and keeps the dialog, so that methods called from elsewhere can
      // redraw it.
      body: (dialog) => {
        this.dialog = dialog;
        return html`<div class="wireframe-export">${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing}${this.body()}</div>`;
      },
      footer: (dialog) => this.footer(dialog),
    });
  }

  /**
   * Puts pill, warning and button back to their first state, so it has to run before `copy`, which
   * writes the outcome over them.
   */
  showOutput(stats: string): void {
    const { output } = this;
    if (!output) return;
    // Counts UTF-16 units in place of bytes, so the size is approximate: 3000 of them show as 3
    // KB, and fewer than 512 as 0 KB.
    const size = output.clipboardOnly ? '' : ` · ${Math.round(output.content.length / 1024)} KB`;
    this.stats = stats + size;
    this.pill = output.label;
    this.isWarning = false;
    this.copyLabel = 'Copy';
    this.dialog?.redraw();
  }

  async copy(): Promise<void> {
    const { output } = this;
    if (!output) return;
    const isDone = await isCopied(output.content);
    // During the wait the user may have gone back or picked another format; this outcome would
    // then be shown for the wrong text.
    if (this.output !== output) return;
    // Text that can be seen keeps its label in the pill and gets a hint if copying failed. For
    // text that is only pasted, the pill is the sole sign of success, so it reports both outcomes
    // and warns of a failure.
    if (output.clipboardOnly) {
      this.pill = isDone ? '✓ Copied to clipboard' : 'Not copied yet · press Copy';
      this.isWarning = !isDone;
    } else this.pill = isDone ? output.label : `${output.label} · press Copy`;
    if (isDone) {
      this.copyLabel = 'Copied';
      setTimeout(() => {
        // The same check as above, for an output that was replaced before the label turns back.
        if (this.output !== output) return;
        this.copyLabel = output.clipboardOnly ? 'Copy again' : 'Copy';
        this.dialog?.redraw();
      }, 1500);
    }
    this.dialog?.redraw();
  }

  private async pick(format: Format): Promise<void> {
    this.isBusy = true;
    this.problem = '';
    this.dialog?.redraw();
    // `Promise.resolve` lets plain answers and promises go the same way; a rejection is logged and
    // counts as no output.
    const output = await Promise.resolve(format.make(this.wireframe)).catch((error) => {
      console.error(error);
      return undefined;
    });
    this.isBusy = false;
    // Once the dialog's lifetime has ended, the result is dropped, and the clipboard keeps what it
    // had.
    if (this.dialog?.lifetime.aborted) return;
    this.output = output;
    // No output has two causes, told apart by the widgets: with some the building failed, with
    // none there was nothing to build from.
    if (!output) this.problem = this.wireframe.document?.nodes.length ? "Couldn't build this export." : 'There is nothing to export yet.';
    const count = this.wireframe.document?.nodes.length ?? 0;
    const { w, h } = this.wireframe.canvas.size;
    this.showOutput(`${count} ${count === 1 ? 'widget' : 'widgets'} · ${w} × ${h}`);
    // `showOutput` returns early without an output, so the problem and the cards need this redraw
    // to appear.
    this.dialog?.redraw();
    await this.copy();
  }

  private body(): TemplateResult {
    const { output, pill, isWarning, stats } = this;
    // Asked before `output`, which is still undefined while the first export is made; the cards
    // would otherwise stay and could be pressed again.
    if (this.isBusy) return busyLine('Preparing the export');
    if (!output) return formatCards(formats, (format) => this.pick(format));
    const { help, missing = 0, content, clipboardOnly } = output;
    const lost =
      missing === 1 ? 'One picture did not come in time and is left out.' : `${missing} pictures did not come in time and are left out.`;
    return html`<p class="qz-line"><b class="wireframe-pill" role="status" ?data-warning=${isWarning}>${pill}</b><span class="qz-quiet">${stats}</span></p>
      ${missing > 0 ? html`<p>${lost}</p>` : nothing}
      ${help ? html`<p class="qz-quiet" data-help=${help}>${helps[help]()}</p>` : nothing}
      ${clipboardOnly ? nothing : html`<textarea class="qz-field qz-scroll" readonly rows="14" aria-label="Preview" .value=${content}></textarea>`}`;
  }

  private footer(dialog: Dialog<void>): TemplateResult {
    const { output, copyLabel } = this;
    if (!output) return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>`;
    const back = () => {
      // This brings the cards back, and a copy or a label timer still waiting finds another output
      // and stops.
      this.output = undefined;
      dialog.redraw();
    };
    // Runs of signs other than letters, digits, blanks, "_" and "-" become one blank: "Cart/2"
    // gives "Cart 2.txt". A name of nothing but such signs, like "???", falls back to
    // "wireframe.txt".
    const name = `${(this.wireframe.text || 'wireframe').replace(/[^\p{L}\p{N} _-]+/gu, ' ').trim() || 'wireframe'}.txt`;
    return html`<button class="qz-btn" @click=${back}>Back</button>
      ${output.clipboardOnly ? nothing : html`<button class="qz-btn" @click=${() => downloadText(output.content, name)}>Download</button>`}
      <button class="qz-btn ${output.clipboardOnly ? 'is-main' : ''}" @click=${() => this.copy()}>${copyLabel}</button>`;
  }
}
