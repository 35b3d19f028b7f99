import './files.css';
import { html, nothing, type TemplateResult } from 'lit';
import { problemText } from '#common/problems.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { choice, switchBox } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { pageSizeText, paperText } from '../formats.ts';
import { pageTurner } from '../page-turner.ts';
import { fileBase, makeSvg, raster, scaledPageSize } from './file-maker.ts';
import type { Printed } from './make-pdf.ts';

const formats = { png: 'PNG', jpg: 'JPG', pdf: 'PDF', copy: 'Copy' } as const;
type Format = keyof typeof formats;
/** The scales by the keys of the choice, which stand in this order. */
const scales = { half: '0.5×', whole: '1×', double: '2×', triple: '3×' } as const;
const factors = { half: 0.5, whole: 1, double: 2, triple: 3 } as const satisfies Record<keyof typeof scales, number>;
/** In milliseconds. */
const statusTime = 1800;

interface Values {
  readonly format?: Format;
  readonly scale?: keyof typeof scales;
  readonly isTransparent?: boolean;
  /** The page that the file shows, by its index. */
  readonly shown?: number;
  readonly hasAll?: boolean;
  readonly isBusy?: boolean;
  readonly status?: string;
  readonly problem?: string;
}

interface Made {
  readonly file: Blob;
  /** How many pictures could not be had. */
  readonly missing: number;
}

interface Given {
  readonly title: string;
  readonly pages: readonly Printed[];
  /** The index of the page that it shows first. */
  readonly shown: number;
  /** Makes a page of a PDF, as `makePdf` takes it. */
  readonly print?: ((svg: string, width: number, height: number) => Promise<Uint8Array>) | undefined;
  /** Puts a file onto the board, beside the design, and answers whether it is there. Missing if the user may not do that. */
  readonly place?: ((file: File) => Promise<boolean>) | undefined;
}

/** Makes a file of a page of a design, a picture of each, or a PDF of all. Answers "image" when the board itself has to picture it. */
export class DesignExportDialog {
  private format: Format = 'png';
  private scale: keyof typeof scales = 'whole';
  private isTransparent = false;
  private shown: number;
  private hasAll = false;
  private isBusy = false;
  private status = '';
  private problem = '';
  private dialog: Dialog<'image'> | undefined;

  constructor(private readonly given: Given) {
    this.shown = given.shown;
  }

  open(): Promise<'image' | undefined> {
    return openDialog<'image'>({
      title: 'Download design',
      width: 560,
      body: (dialog) => {
        this.dialog = dialog;
        return this.body();
      },
      footer: () => this.footer(),
    });
  }

  private body(): TemplateResult {
    const { format, scale, isTransparent, isBusy, status, problem, given, shown, hasAll } = this;
    const { page, paper } = this.printed;
    const hasScale = format === 'png' || format === 'jpg';
    const size = format === 'pdf' ? paperText(paper) : `${pageSizeText(scaledPageSize(page, this.outScale))} px`;
    const outText = this.isWhole && format !== 'pdf' ? `${given.pages.length} files, one for each page` : size;
    const set = (values: Values) => this.show(values);
    const row = (isShown: boolean, content: unknown) => html`<div class="design-file-row" ?inert=${!isShown}>${content}</div>`;
    return html`<div class="design-file" ?inert=${isBusy}>
        ${choice('Format', { value: format, write: (format) => set({ format }) }, formats)}
        ${
          given.pages.length > 1
            ? html`<div class="design-file-row">
                <span>Page</span>${this.isWhole ? nothing : pageTurner(shown, given.pages.length, (shown) => set({ shown }))}
                ${format === 'copy' ? nothing : switchBox('All pages', { value: hasAll, write: (hasAll) => set({ hasAll }) })}
              </div>`
            : nothing
        }
        ${row(hasScale, html`<span>Size</span>${choice('Size', { value: scale, write: (scale) => set({ scale }) }, scales)}`)}
        ${row(
          format === 'png' || format === 'copy',
          switchBox('Transparent background', { value: isTransparent, write: (isTransparent) => set({ isTransparent }) }),
        )}
        <p class="qz-quiet">${outText}</p>
      </div>
      <div class="design-file-state">
        ${isBusy ? busyLine('Making the file') : html`<p role="status">${status}</p>`}
        ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
      </div>`;
  }

  private footer(): TemplateResult {
    const { format, isBusy, given } = this;
    const isCopy = format === 'copy';
    return html`${
      given.place && !isCopy
        ? html`<button class="qz-btn" ?disabled=${isBusy} @click=${() => this.make(true)}>Put on the board</button>`
        : nothing
    }
      <button class="qz-btn ${isCopy ? '' : 'is-main'}" ?disabled=${isBusy} @click=${() => this.make()}>${isCopy ? 'Copy' : 'Download'}</button>`;
  }

  private get printed(): Printed {
    const { given, shown } = this;
    return given.pages[shown] as Printed;
  }

  /** What is copied is one picture. */
  private get isWhole(): boolean {
    return this.format !== 'copy' && this.hasAll && this.given.pages.length > 1;
  }

  private get outScale(): number {
    const { format, scale } = this;
    return format === 'copy' ? 1 : factors[scale];
  }

  private show({ status = '', problem = '', ...values }: Values): void {
    this.status = status;
    this.problem = problem;
    this.format = values.format ?? this.format;
    this.scale = values.scale ?? this.scale;
    this.isTransparent = values.isTransparent ?? this.isTransparent;
    this.shown = values.shown ?? this.shown;
    this.hasAll = values.hasAll ?? this.hasAll;
    this.isBusy = values.isBusy ?? this.isBusy;
    this.dialog?.redraw();
  }

  private async make(isPlaced = false): Promise<void> {
    const { dialog, format, given } = this;
    if (this.isBusy || !dialog) return;
    this.show({ isBusy: true });
    try {
      if (format === 'copy') {
        const drawing = this.picture(this.printed);
        await copyImage(drawing.then(({ file }) => file));
        this.tell('Copied', (await drawing).missing);
        return;
      }
      let missing = 0;
      let areThere = isPlaced;
      // One after the other: each takes the memory of a large picture.
      for await (const made of this.files()) {
        if (dialog.lifetime.aborted) return;
        missing += made.missing;
        // Why something is not there the user has been told.
        if (isPlaced) areThere = (await given.place?.(new File([made.file], made.name, { type: made.file.type }))) === true && areThere;
        else downloadWithNotice(made.file, made.name);
      }
      this.tell(areThere ? 'Placed on the board' : '', missing);
    } catch (error) {
      const { message } = error as Error;
      console.warn(error);
      // The page cannot be drawn by itself.
      if (message === 'draw' || message === 'empty') dialog.close('image');
      else
        this.show({
          isBusy: false,
          problem: message === 'clipboard' ? 'The picture could not be copied. Download it instead.' : problemText(error),
        });
    }
  }

  /** A PDF, or a picture of each page that is wanted; those of a design with several pages are numbered. */
  private async *files(): AsyncGenerator<Made & { readonly name: string }> {
    const { format, given, isWhole, printed } = this;
    const { title, print, pages } = given;
    const wanted = isWhole ? pages : [printed];
    const name = fileBase(title);
    if (format === 'pdf') {
      const { makePdf } = await import('./make-pdf.ts');
      const { file, missing } = await makePdf({ title, print, pages: wanted });
      yield { file, missing: missing.length, name: `${name}.pdf` };
      return;
    }
    for (const each of wanted) {
      const number = pages.length > 1 ? ` ${pages.indexOf(each) + 1}` : '';
      yield { ...(await this.picture(each)), name: `${name}${number}.${format}` };
    }
  }

  private async picture({ page }: Printed): Promise<Made> {
    const { format, given, isTransparent, outScale } = this;
    const { w, h } = scaledPageSize(page, outScale);
    const { svg, missing } = await makeSvg(page, { transparent: isTransparent && format !== 'jpg', scale: w / page.w, title: given.title });
    return { file: await raster(svg, w, h, format === 'jpg' ? 'image/jpeg' : 'image/png'), missing: missing.length };
  }

  private tell(status: string, missing: number): void {
    this.show({ isBusy: false, status, problem: missing > 0 ? missingText(missing) : '' });
    setTimeout(() => {
      if (this.status !== status) return;
      this.status = '';
      this.dialog?.redraw();
    }, statusTime);
  }
}

export const missingText = (pictures: number): string =>
  pictures === 1 ? 'One picture could not be loaded and is missing.' : `${pictures} pictures could not be loaded and are missing.`;

/** The clipboard is asked at once, as the browser allows it only right after a click. Rejects with "clipboard". */
async function copyImage(picture: Promise<Blob>): Promise<void> {
  const isDrawn = picture.then(
    () => true,
    () => false,
  );
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })]);
  } catch {
    if (await isDrawn) throw new Error('clipboard');
  }
}
