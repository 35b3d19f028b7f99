/*
 * Lets the user pick a format and its settings, makes the file in the window, then downloads it or
 * hands it to the board. The fields of the dialog are its whole state: `body` and `footer` draw
 * from them, and `show` writes them and draws again. `run` takes a copy of the settings at the
 * start and gives each export its own `AbortController`. While `running` holds one, the settings
 * are locked and the footer offers only to cancel. Whatever an aborted export still reports is
 * dropped.
 */
import '../../design/files/files.css';
import { html, nothing, type TemplateResult } from 'lit';
import { formatMediaTime } from '#common/utils/amounts.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { choice, switchBox } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { progressBar } from '#common/widgets/progress.ts';
import type { DesignDocument, DesignElement } from '#contract/powerups/design.ts';
import { missingText } from '../../design/files/DesignExportDialog.ts';
import { fileBase } from '../../design/files/file-maker.ts';
import { cannotPlace } from '../../design/files/of-design.ts';
import { pageSizeText } from '../../design/formats.ts';
import { total } from '../motion/scenes.ts';
import { type FilmKind, limitError, outSize, pickConfig, type VideoFileFormat } from './encoding.ts';
import type { MadeVideoFile } from './make-file.ts';

/**
 * The keys are also the endings of the file names, so `png` is saved as .png though users read
 * "Poster".
 */
const formats = { mp4: 'MP4', webm: 'WebM', gif: 'GIF', png: 'Poster', svg: 'Moving SVG' } as const;
const qualities = { '480': '480', '720': '720', '1080': '1080', '1440': '1440', '2160': '2160' } as const;
const filmRates = { '24': '24', '25': '25', '30': '30', '60': '60' } as const;
/** Browsers show frames that are shorter than 20 ms for 100. */
const gifRates = { '10': '10', '15': '15', '30': '30' } as const;

/** The largest file that goes onto a board. */
export const PLACE_MAX: number = 50 * 2 ** 20;

/**
 * What `show` may change. The names must match the private fields of the dialog, as
 * `Object.assign` copies them over and the compiler would not notice a field renamed on one side
 * only. A key that is left out keeps its field as it is.
 */
interface Values {
  readonly format?: VideoFileFormat;
  readonly quality?: keyof typeof qualities;
  readonly filmRate?: keyof typeof filmRates;
  readonly gifRate?: keyof typeof gifRates;
  readonly loops?: boolean;
  readonly status?: string;
  /**
   * An explicit `undefined` takes the progress bar away, while leaving the key out keeps it. It is
   * 0 at the start and 1 while the file goes onto the board.
   */
  readonly share?: number | undefined;
  readonly problem?: string;
}

interface Given {
  readonly title: string;
  readonly document: DesignDocument;
  /** Puts a file onto the board, beside the video, and answers whether it is there. */
  readonly place: (file: File, signal: AbortSignal) => Promise<boolean>;
  /** This can change while the dialog is open. */
  readonly mayPlace: () => boolean;
}

/** Makes a file of a video, all of it in this window. */
export class VideoExportDialog {
  private format: VideoFileFormat = 'mp4';
  private quality: keyof typeof qualities = '1080';
  private filmRate: keyof typeof filmRates;
  private gifRate: keyof typeof gifRates = '15';
  private loops = true;
  private status = '';
  private share: number | undefined;
  private problem = '';
  /** The films that this browser cannot make. */
  private lacking: readonly FilmKind[] = [];
  /** Cancels the file that is being made. */
  private running: AbortController | undefined;
  /**
   * Set when the body is first drawn. Until then `show` only writes the fields, and the first
   * drawing picks them up.
   */
  private dialog: Dialog<void> | undefined;

  constructor(private readonly given: Given) {
    // Starts at the video's own rate, or at 30 where it names none: an `fps` of 25 becomes the key
    // '25'.
    this.filmRate = `${given.document.video?.fps ?? 30}`;
  }

  async open(): Promise<void> {
    // Not awaited, so the dialog opens at once with all formats and drops those that the browser
    // lacks when the answer comes.
    void this.checkSupport();
    await openDialog({
      title: 'Export video',
      width: 600,
      body: (dialog) => {
        this.dialog = dialog;
        return this.body();
      },
      footer: () => this.footer(),
      // The first Escape only ends what is under way.
      mayLeave: () => {
        if (!this.running) return true;
        this.cancel();
        return false;
      },
      loss: () => (this.running ? 'Your video is still being made.' : ''),
    });
    // Once the dialog has closed, nothing is left to show or save a file for, so an export that
    // still runs is aborted.
    this.running?.abort();
  }

  private async checkSupport(): Promise<void> {
    const kinds = ['mp4', 'webm'] as const;
    // Asks with one modest size and rate, whatever is picked, so the answer is about the format
    // and not about a high resolution.
    const configs = await Promise.all(kinds.map((kind) => pickConfig(kind, 1280, 720, 30)));
    this.lacking = kinds.filter((_, index) => !configs[index]);
    // The first film format that works, or GIF where none does: without MP4 this is 'webm',
    // without both it is 'gif'.
    const [first = 'gif'] = kinds.filter((kind) => !this.lacking.includes(kind));
    // `lacking` is no part of `Values` and was set directly, so even the empty object is needed:
    // it draws the shorter list. A format that the user has picked meanwhile stays if it can be
    // made.
    this.show(this.lacking.some((kind) => kind === this.format) ? { format: first } : {});
  }

  private body(): TemplateResult {
    const { format, quality, filmRate, gifRate, loops, status, share, problem, given, running, lacking } = this;
    const { document } = given;
    const { w, h } = outSize(document, format, Number(quality));
    // A new choice clears the message and the problem of the last export, which were about other
    // settings.
    const set = (values: Values) => this.show({ status: '', problem: '', ...values });
    // The cast hides that formats may be missing here; `choice` gets only those that can be made.
    const offered = Object.fromEntries(Object.entries(formats).filter(([format]) => !lacking.some((kind) => kind === format)));
    const isFilm = format === 'mp4' || format === 'webm';
    const row = (name: string, content: unknown) => html`<div class="design-file-row"><span>${name}</span>${content}</div>`;
    const rate = 'Frames a second';
    const length = format === 'png' ? '' : `, ${formatMediaTime(total(document))}`;
    // `inert` locks the settings during an export. The state below lies outside this element, so
    // its progress and messages stay within reach of screen readers.
    return html`<div class="design-file video-file" ?inert=${running !== undefined}>
        ${choice('Format', { value: format, write: (format) => set({ format }) }, offered as typeof formats)}
        ${lacking.length > 0 ? html`<p class="qz-quiet">This browser can't make ${lacking.map((kind) => formats[kind]).join(' and ')} files.</p>` : nothing}
        ${isFilm ? row('Resolution', choice('Resolution', { value: quality, write: (quality) => set({ quality }) }, qualities)) : nothing}
        ${isFilm ? row(rate, choice(rate, { value: filmRate, write: (filmRate) => set({ filmRate }) }, filmRates)) : nothing}
        ${format === 'gif' ? row(rate, choice(rate, { value: gifRate, write: (gifRate) => set({ gifRate }) }, gifRates)) : nothing}
        ${format === 'svg' ? switchBox('Play again and again', { value: loops, write: (loops) => set({ loops }) }) : nothing}
        <p class="qz-quiet">${pageSizeText({ w, h })} px${length}</p>
        ${emptyText(document)}
      </div>
      <div class="design-file-state">
        <p role="status">${status}</p>
        ${share === undefined ? nothing : progressBar('Export', share)}
        ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
      </div>`;
  }

  private footer(): TemplateResult {
    if (this.running) return html`<button class="qz-btn" @click=${() => this.cancel()}>Cancel</button>`;
    return html`${this.given.mayPlace() ? html`<button class="qz-btn" @click=${() => this.run(true)}>Put on the board</button>` : nothing}
      <button class="qz-btn is-main" @click=${() => this.run()}>Export</button>`;
  }

  private show(values: Values): void {
    Object.assign(this, values);
    this.dialog?.redraw();
  }

  /**
   * Clears `running` without waiting for the export to stop, so the settings unlock at once and a
   * new export can start while the old one is still winding down. `run` is written to cope with
   * that.
   */
  private cancel(): void {
    this.running?.abort();
    this.running = undefined;
    this.show({ status: 'Export cancelled', share: undefined });
  }

  private async run(isPlaced = false): Promise<void> {
    const { format, quality, filmRate, gifRate, loops, given } = this;
    const { document, title } = given;
    // Asked again at the click, because the answer may have changed since the footer was drawn
    // with its button.
    const problem = isPlaced && !given.mayPlace() ? cannotPlace : limitError(document, format);
    if (this.running || problem) {
      this.show({ status: '', problem });
      return;
    }
    const running = new AbortController();
    const { signal } = running;
    this.running = running;
    // Bound to the signal of this export: after a cancel, its late progress would otherwise
    // overwrite the "Export cancelled" or the state of the next export.
    const show = (values: Values) => !signal.aborted && this.show(values);
    show({ status: '', problem: '', share: 0 });
    try {
      // Loaded at the first export only. It stands inside the `try`, so a failure to load ends in
      // the same message as a failed export.
      const { makeFile } = await import('./make-file.ts');
      const fps = Number(format === 'gif' ? gifRate : filmRate);
      // A step told without a share hides the bar, since `share` is then passed on as `undefined`.
      const tell = (status: string, share?: number) => show({ status, share });
      const made = await makeFile({ document, title, format, quality: Number(quality), fps, loops, signal, tell });
      // The file may be finished although the user has cancelled. Without this it would still be
      // downloaded or placed.
      signal.throwIfAborted();
      const name = `${fileBase(title || 'video')}.${format}`;
      // `problem` is not named here, so one that `putOnBoard` has just set stays on the screen
      // beside the empty status.
      show({ status: await (isPlaced ? this.putOnBoard(made, name, signal) : this.save(made, name)), share: undefined });
    } catch (error) {
      // `cancel` has already shown its own message, or the dialog is closed. The `finally` still
      // runs.
      if (signal.aborted) return;
      console.warn(error);
      // Told by its name alone: an error called anything else gets the general sentence.
      const isRecording = (error as Error).name === 'RecordingError';
      const problem = isRecording
        ? "A screen recording in this video could not be read for export. Re-add it from the board's files and try again."
        : 'The export stopped before it finished. Try again, or pick a lower quality.';
      show({ status: '', share: undefined, problem });
    } finally {
      // After a cancel, `running` may belong to a newer export. Clearing it then would unlock the
      // settings in the middle of that one.
      if (this.running === running) this.running = undefined;
      this.dialog?.redraw();
    }
  }

  /** Answers what has become of it, as `putOnBoard` does. */
  private save(made: MadeVideoFile, name: string): string {
    downloadWithNotice(made.file, name);
    return `Saved ${name} (${megabytes(made.file).toFixed(1)} MB)${remarkOn(made)}`;
  }

  /**
   * Answers the status to show, which is empty when the file was not placed. The size can be
   * checked only now that the file is made; one of exactly `PLACE_MAX` bytes still passes.
   */
  private async putOnBoard(made: MadeVideoFile, name: string, signal: AbortSignal): Promise<string> {
    const { file } = made;
    if (file.size > PLACE_MAX) {
      const size = Math.round(megabytes(file));
      this.show({ problem: `This file is ${size} MB, over the board's 50 MB limit. Export it instead, or pick a lower quality.` });
      return '';
    }
    this.show({ status: 'Putting it on the board…', share: 1 });
    const isThere = await this.given.place(new File([file], name, { type: file.type }), signal);
    return isThere ? `Placed ${name} on the board${remarkOn(made)}` : '';
  }
}

/** A film has no signs that stand for pictures, as the video has while one works on it. */
function emptyText({ pages }: DesignDocument): unknown {
  // Hidden elements would not show anyway, so they are not counted.
  const isEmpty = (element: DesignElement) => element.type === 'image' && !element.src && !element.hidden;
  const count = pages.flatMap(({ els }) => els.filter(isEmpty)).length;
  if (count === 0) return nothing;
  return html`<p class="qz-quiet">${count === 1 ? 'One place for a picture is still empty' : `${count} places for pictures are still empty`}, and will not show.</p>`;
}

/**
 * In units of 2^20 bytes, as `PLACE_MAX` is, so that 52,428,800 bytes read as 50 MB on both sides.
 */
const megabytes = ({ size }: Blob) => size / 2 ** 20;

/** What the file lacks. */
function remarkOn({ missing, note }: MadeVideoFile): string {
  // `filter` drops the `false` of a file that lacks nothing and an empty note. What remains
  // follows the status as further sentences, hence the leading full stop; with no remarks the
  // status ends as it is.
  const remarks = [missing > 0 && missingText(missing), note].filter(Boolean);
  return remarks.length > 0 ? `. ${remarks.join(' ')}` : '';
}
