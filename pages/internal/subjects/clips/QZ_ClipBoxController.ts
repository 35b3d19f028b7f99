import './clips.css';
import { render } from 'lit';
import { tellProblem } from '#common/problems.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { closePopover, openPopover, popoverElement } from '#common/widgets/popover.ts';
import type { Clip } from '#contract/clips.ts';
import { clipsCard } from './card.ts';
import { clipsLauncher, countLabel } from './launcher.ts';
import { type ClipSource, QZ_Snipjar } from './QZ_Snipjar.ts';
import { type ClipTargets, groupsOf, targetsFor } from './targets.ts';

export interface ClipBoxOptions {
  readonly page: 'wireframe' | 'mindcove' | 'dashboard';
  /** What clips can become here; nothing on the dashboard. */
  readonly targets: ClipTargets;
  /** Undefined where the user may bring nothing. */
  boardTitle?(): string | undefined;
  /** The boards that take clips from the dashboard. */
  boards?(): readonly QZ_Project[];
  openBoard?(board: QZ_Project): unknown;
  /** Draws the window, whose bar has the launcher. */
  redraw(): void;
}

/** A clip with the choices that the user has made for it. */
export interface ClipRow {
  readonly id: string;
  readonly clip: Clip;
  readonly targets: readonly string[];
  target: string;
  isTicked: boolean;
  /** The clip keeps the page's own looks; undefined until the user says so, and then as it was last chosen. */
  isHifi?: boolean;
}

/** In milliseconds: how often a window says that it still brings its clips. */
const stayEvery = 60_000;

/** In milliseconds: the next clips have their turn then, though these may still come. */
const longestImport = 300_000;

/** The clips that wait for the user, in the bar of a window and on a card below it. One in each window. */
export class QZ_ClipBoxController {
  installed = false;
  rows: readonly ClipRow[] = [];
  /** An import runs. */
  busy = false;
  images = true;
  sketchy = false;
  private isHifi = true;
  private source: ClipSource | undefined;
  private popover: HTMLElement | undefined;
  private turn = 0;

  constructor(readonly options: ClipBoxOptions) {}

  get isOpen(): boolean {
    return this.popover !== undefined;
  }

  /** Looks whether clips wait. Without the extension, or without an answer, nothing shows. */
  async check(): Promise<void> {
    const found = await QZ_Snipjar.detect().catch(() => undefined);
    if (!found?.installed) return this.hide();
    const { boardTitle, page } = this.options;
    // Only now: later it would be that of whichever window hears first of a new clip.
    const title = this.installed ? undefined : boardTitle?.();
    this.installed = true;
    if (title !== undefined) void QZ_Snipjar.setLastBoard(location.href.replace(/#.*/, ''), title, page).catch(() => {});
    if (found.count > 0) await this.refresh();
    else this.hide();
  }

  /** What the user has chosen stays. */
  async refresh(): Promise<void> {
    const turn = ++this.turn;
    const clips = await QZ_Snipjar.listClips().catch(() => null);
    if (turn !== this.turn) return;
    const usable = (clips ?? []).filter(({ parts }) => Object.keys(parts).length > 0);
    const known = new Map(this.rows.map((row) => [row.id, row]));
    this.source = QZ_Snipjar.source(usable);
    this.rows = usable.map((clip) => {
      const { targets, picked } = targetsFor(clip, this.options.targets);
      return known.get(clip.uid) ?? { id: clip.uid, clip, targets, target: picked, isTicked: targets.length > 0 };
    });
    if (this.rows.length === 0) return this.hide();
    this.redraw();
  }

  /** The button in the bar of the window. */
  launcher(): unknown {
    return clipsLauncher(this);
  }

  /** Opens the box beside the launcher, which may have to be drawn first. */
  open(): void {
    const button = document.getElementById('qzClipBoxLauncher');
    if (!button || this.isOpen || this.rows.length === 0) return;
    const popover = popoverElement('Clips', 'clips');
    popover.id = 'qzClipBox';
    render(clipsCard(this), popover);
    const signal = openPopover(button, popover);
    if (!signal) return;
    this.popover = popover;
    signal.addEventListener('abort', () => {
      this.popover = undefined;
      this.options.redraw();
    });
  }

  close(): void {
    const button = document.getElementById('qzClipBoxLauncher');
    if (button) closePopover(button);
  }

  hide(): void {
    this.close();
    this.rows = [];
    this.options.redraw();
  }

  redraw(): void {
    this.options.redraw();
    if (this.popover) render(clipsCard(this), this.popover);
  }

  // What the user chooses

  hasLooks({ target }: ClipRow): boolean {
    return this.options.targets[target]?.hifi !== undefined;
  }

  looksHifi({ isHifi = this.isHifi }: ClipRow): boolean {
    return isHifi;
  }

  chooseLook(row: ClipRow, isHifi: boolean): void {
    row.isHifi = isHifi;
    this.isHifi = isHifi;
    this.redraw();
  }

  get selectedRows(): { readonly clip: Clip; readonly target: string }[] {
    return this.rows.flatMap((row) => {
      const target = this.options.targets[row.target];
      if (!row.isTicked || !target) return [];
      return { clip: row.clip, target: target.hifi && this.looksHifi(row) ? target.hifi : row.target };
    });
  }

  /** Whether something that is chosen has a say in this. */
  offers(option: 'images' | 'sketchy'): boolean {
    return this.selectedRows.some(({ target }) => this.options.targets[target]?.[option]);
  }

  get importLabel(): string {
    if (this.busy) return 'Importing…';
    const { length } = this.selectedRows;
    return length === 0 ? 'Import' : `Import ${length} ${length === 1 ? 'clip' : 'clips'} into this board`;
  }

  /** A recording becomes a video at once, where there are videos. */
  async openInVideoMaker(uid: string): Promise<void> {
    await this.refresh();
    const row = this.rows.find(({ id, targets }) => id === uid && targets.includes('videomaker'));
    if (row) await this.importSelected([{ clip: row.clip, target: 'videomaker' }]);
  }

  async importSelected(rows = this.selectedRows): Promise<void> {
    const { source } = this;
    if (this.busy || rows.length === 0 || !source) return;
    this.busy = true;
    this.close();
    this.options.redraw();
    const held = await QZ_Snipjar.hold(rows.map(({ clip }) => clip.uid)).catch(tellProblem);
    if (held) {
      const taken = rows.length - held.length;
      if (taken > 0) display_ActionIndicator(`Already taken in another window: ${countLabel(taken)}`, 6000);
      const staying = setInterval(() => void QZ_Snipjar.hold(held).catch(() => {}), stayEvery);
      await this.bring(
        rows.filter(({ clip }) => held.includes(clip.uid)),
        source,
      );
      clearInterval(staying);
      await QZ_Snipjar.hold([]).catch(() => {});
    }
    this.busy = false;
    await this.refresh();
  }

  /** One group after the other. Only what has come onto the board leaves the box. */
  private async bring(rows: QZ_ClipBoxController['selectedRows'], source: ClipSource): Promise<void> {
    const { images, sketchy } = this;
    for (const group of groupsOf(rows)) {
      const clips = group.map(({ clip }) => clip);
      const prompt = [...new Set(clips.map(({ prompt }) => prompt).filter(Boolean))].join('\n');
      const target = this.options.targets[group[0]?.target ?? ''];
      const bring = async () => {
        const brought = await target?.bring({ clips, source, images, sketchy, prompt }).catch(tellProblem);
        if (brought && brought.length > 0) await QZ_Snipjar.remove(brought.map(({ uid }) => uid)).catch(() => {});
      };
      await Promise.race([bring(), new Promise((resolve) => setTimeout(resolve, longestImport))]);
    }
  }

  async remove({ clip }: ClipRow): Promise<void> {
    await QZ_Snipjar.remove([clip.uid]).catch(tellProblem);
    await this.refresh();
  }
}
