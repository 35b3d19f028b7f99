import './export-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import { isCopied } from '#common/utils/clipboard.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { type FormatCard, formatCards } from '../../base/format-cards.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import { countsLine, makeOutput, type PlanFile } from './formats.ts';

type Format = 'json' | 'svg' | 'image' | 'render';

const cards: readonly (FormatCard & { readonly key: Format })[] = [
  { key: 'json', label: 'JSON', hint: 'To import it on another board', icon: 'code' },
  { key: 'svg', label: 'SVG', hint: 'To go on in a drawing program', icon: 'triangle-square-circle' },
  { key: 'image', label: 'Image', hint: 'As it stands on the board', icon: 'photo' },
  { key: 'render', label: 'AI render', hint: 'A picture of the furnished rooms', icon: 'sparkles' },
];

/** In milliseconds. */
const copiedTime = 1500;

/** What the dialog says; all else is over. */
interface Shown {
  readonly problem?: string;
  readonly isBusy?: boolean;
  readonly hasCopied?: boolean;
  readonly output?: PlanFile;
}

/** Hands a plan over as a text to copy or a file. Answers "image" and "render" for what the board makes of it. */
export class QZ_FloorPlanExportController {
  output: PlanFile | undefined;
  private stats = '';
  private problem = '';
  private isBusy = false;
  private hasCopied = false;
  private dialog: Dialog<'image' | 'render'> | undefined;

  constructor(
    private readonly component: QZ_FloorPlan_ID,
    private readonly canRender: boolean,
  ) {}

  open(): Promise<'image' | 'render' | undefined> {
    return openDialog<'image' | 'render'>({
      title: 'Export the floor plan',
      width: 560,
      body: (dialog) => {
        this.dialog = dialog;
        return html`<div class="plan-export">${this.problem ? html`<p class="qz-error" role="alert">${this.problem}</p>` : nothing}${this.body()}</div>`;
      },
      footer: (dialog) => this.footer(dialog),
    });
  }

  async pick(format: Format): Promise<void> {
    if (format === 'image' || format === 'render') return this.dialog?.close(format);
    const { document: plan } = this.component;
    if (!plan) return this.show({ problem: 'Nothing to export yet.' });
    this.show({ isBusy: true });
    const output = await makeOutput(this.component, plan, format === 'json' ? 'JSON' : 'SVG').catch((error) => void console.error(error));
    if (!output) return this.show({ problem: "Couldn't build this export." });
    this.stats = `${countsLine(plan)} · ${Math.round(output.content.length / 1024)} KB`;
    this.show({ output });
  }

  async copy(): Promise<void> {
    const { output } = this;
    if (!output) return;
    const hasCopied = await isCopied(output.content);
    if (this.output !== output) return;
    this.show({
      output,
      hasCopied,
      ...(!hasCopied && { problem: 'The text could not be copied. Select it, and copy it with the keyboard.' }),
    });
    if (hasCopied) setTimeout(() => this.output === output && this.show({ output }), copiedTime);
  }

  private show({ problem = '', isBusy = false, hasCopied = false, output }: Shown): void {
    this.problem = problem;
    this.isBusy = isBusy;
    this.hasCopied = hasCopied;
    this.output = output;
    this.dialog?.redraw();
  }

  private body(): TemplateResult {
    const { output, stats, isBusy, canRender } = this;
    if (isBusy) return busyLine('Preparing the export');
    const offered = cards.filter(({ key }) => key !== 'render' || canRender);
    if (!output) return formatCards(offered, ({ key }) => this.pick(key));
    return html`<p class="qz-line"><b>${output.label}</b><span class="qz-quiet">${stats}</span></p>
      <textarea class="qz-field qz-scroll" readonly rows="14" aria-label="Preview" .value=${output.content}></textarea>`;
  }

  private footer(dialog: Dialog<'image' | 'render'>): TemplateResult {
    const { output, hasCopied } = this;
    if (!output) return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>`;
    const download = () => downloadWithNotice(new Blob([output.content], { type: `${output.mime};charset=utf-8` }), output.filename);
    return html`<button class="qz-btn" @click=${() => this.show({})}>Back</button>
      <button class="qz-btn" @click=${() => this.copy()}>${hasCopied ? 'Copied' : 'Copy'}</button>
      <button class="qz-btn is-main" @click=${download}>Download</button>`;
  }
}
