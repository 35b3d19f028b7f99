import type { LeftWriting, Resizes } from '../../model/QZ_Component.ts';
import './written.css';
import { wasStoredIn } from '#common/kept/typing.ts';
import type { FileKind } from '#common/media/media-file.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { keyName } from '#common/utils/key-name.ts';
import { canViewPictures, viewPictures } from '#common/utils/loading.ts';
import { giveWay } from '#common/utils/next-frame.ts';
import { caretSigns } from '#common/utils/word-hunks.ts';
import { keepLostWords } from '#common/widgets/lost-words.ts';
import { type DocumentChanges, encodedJSON } from '#contract/powerups/document.ts';
import { leaveKeysToText } from '../../components/base/leave-keys.ts';
import { openAddress } from '../../components/base/open-address.ts';
import { fitSoon } from '../base/fitting.ts';
import { isLongRead, layCopy, paperFor } from '../base/on-paper.ts';
import { type ContentSize, PowerUp } from '../base/PowerUp.ts';
import { picturesInStore } from '../base/pictures.ts';
import { type PeerCaret, PeerCarets } from './PeerCarets.ts';
import { type Replayed, SharedText, type WritingSurface, type WrittenComponent, type WrittenState, withoutSigns } from './SharedText.ts';

/** An editor that is open in the component. */
export interface OpenSurface extends WritingSurface {
  readonly element: HTMLElement;
  /** Puts the caret at a point of the window, or else at the end. */
  placeCaret(at?: { readonly x: number; readonly y: number }): void;
  /** Takes the keys, with the caret where it is. */
  focus(): void;
  /** Inserts a text in the place of what is selected. */
  insert(text: string): void;
  /** Writes a text as if the user pressed these keys now. */
  type(text: string): void;
  /** Shows the carets of others in the same text. */
  showPeers(peers: readonly PeerCaret[]): void;
  destroy(): void;
}

/** The height of the bars that lie over the upper and the lower end of the canvas: the caret stays clear of them. */
export const barHeight = 72;

/** What an editor tells of. */
export interface Hears {
  /** With `replayed` by taking a step back, or doing it again. */
  noteWritten(replayed?: Replayed): void;
  noteSelection(): void;
  /** Somebody pastes files into the text. */
  takeFiles(files: readonly File[]): void;
}

/** What is pasted or dropped, where that is no text at all. */
export const filesOnly = (data: DataTransfer | null): File[] | undefined =>
  data?.types.every((type) => type === 'Files') ? [...data.files] : undefined;

/** What the user was writing, and what they had typed before there was an editor for it. */
interface HandedOver extends LeftWriting {
  readonly typed: string;
  readonly writing: WrittenState | undefined;
}

/** What these kinds store besides the text. */
type Stored = { autoHeight: boolean };

/** The last press of the user: the caret goes there. */
let press: PointerEvent | undefined;
addEventListener('pointerdown', (event) => (press = event), { capture: true, passive: true });

/** A power-up that is one text, in which several people write at once. Its box can follow the text. */
export abstract class Writable<Document, Table extends DocumentChanges<never>>
  extends PowerUp<Document, Table>
  implements WrittenComponent
{
  override readonly takesLetters = true;
  abstract source: string;
  /** The least height that the text gives the box. */
  protected readonly lowest: number = 50;
  surface: OpenSurface | undefined;
  private shared: SharedText | undefined;
  /** What is typed before the editor has loaded. */
  private typed = '';
  /** The press that has led into the text, which is none of its own. */
  private opener: Event | undefined;
  /** The user has left before the editor has loaded, which then only writes what they had typed. */
  private isLeft = false;
  /** What the user wrote in the component that this one has taken the place of. */
  private takenOver: WrittenState | undefined;
  private openings = 0;
  /** Settles when the editor has come for which the user has last entered. */
  opened = Promise.resolve();
  private readonly peers = new PeerCarets(this, () => this.caretPlace);

  /** The width is always the user's. */
  override get resizes(): Resizes {
    return this.autoSize ? 'width' : 'both';
  }

  /** What a text can show of the library, and how such a file comes to where the user writes. */
  protected readonly shownFiles: readonly FileKind[] = ['image'];
  protected insertFile?(file: QZ_Image): void;

  /** Loads what one writes in. */
  protected abstract openSurface(hears: Hears): Promise<OpenSurface>;

  constructor() {
    super();
    // Pictures and videos find their size when they arrive.
    for (const type of ['load', 'loadedmetadata', 'error']) this.ground.addEventListener(type, () => fitSoon(this), { capture: true });
    this.ground.addEventListener('mousedown', leaveKeysToText);
    this.ground.addEventListener('keydown', (event) => this.leaveByTab(event));
  }

  /** Tab belongs to the text. Shift+Tab leads out of it, where it does not take something back in a list. */
  private leaveByTab(event: KeyboardEvent): void {
    if (!this.surface || event.defaultPrevented || keyName(event) !== 'Shift+Tab') return;
    event.preventDefault();
    this.presence.stepOut();
  }

  /** The position of the caret in the source; null while nobody writes. */
  protected get caretPlace(): number | null {
    const text = this.surface?.read(true);
    // The place behind the sign at the end of the selection, without the two signs.
    return text === undefined ? null : withoutSigns(text.slice(0, text.indexOf(caretSigns[1] ?? ''))).length;
  }

  /** The height follows the text. */
  get autoSize(): boolean {
    return (this as unknown as Stored).autoHeight;
  }

  set autoSize(follows: boolean) {
    (this as unknown as Stored).autoHeight = follows;
  }

  protected override measure(): ContentSize {
    const body = this.ground.querySelector<HTMLElement>('.written-body');
    const sheet = body?.parentElement;
    return { height: Math.max(this.lowest, (body?.offsetHeight ?? 0) + (sheet ? sheet.offsetHeight - sheet.clientHeight : 0)) };
  }

  override get isCut(): boolean {
    return isLongRead(this);
  }

  override layOnPaper(paper: HTMLElement, part: number): Required<ContentSize> | undefined {
    if (part > 0) return undefined;
    layCopy(paper, this.drawnCopy(), this);
    return paperFor(this);
  }

  get isWritable(): boolean {
    return this.editor.rights.mayWorkInside;
  }

  override startInteract(): void {
    this.opener = window.event;
    if (!this.isReadonly) this.opened = this.write(press && this.isAt(press) ? press : undefined);
  }

  /** Begins to write at the end of the text, wherever the component was pressed. */
  override beginWriting(event: KeyboardEvent): void {
    press = undefined;
    this.presence.enter();
    this.pressKey(event);
  }

  override handOver(): HandedOver {
    // biome-ignore lint/performance/useDomNodeTextContent: it has lines.
    const words = this.surface?.element.innerText ?? this.typed;
    return { words, typed: this.typed, writing: this.shared?.handOver() ?? this.takenOver };
  }

  override continueWriting({ typed, writing }: HandedOver): void {
    this.takenOver = writing;
    this.presence.enter();
    this.typed = typed;
  }

  override stopInteract(): void {
    this.isLeft = !this.surface && (this.typed !== '' || this.takenOver !== undefined);
    if (this.isLeft) return;
    this.openings++;
    this.closeSurface();
  }

  override focusText(): boolean {
    this.surface?.focus();
    return this.surface !== undefined;
  }

  override pressKey(event: KeyboardEvent): void {
    if (keyName(event) === 'Ctrl+s') this.shared?.storeAll();
    const { key } = event;
    if (this.surface || this.isReadonly) return;
    if (keyName(event) === 'Ctrl+z' && this.typed) {
      // The canvas would take back what these letters are for.
      event.preventDefault();
      this.typed = '';
      return;
    }
    const isWritten = key.length === 1 || (key === 'Enter' && event !== this.opener) || (key === 'Backspace' && this.typed !== '');
    if (event.ctrlKey || event.metaKey || !isWritten) return;
    event.preventDefault();
    this.typed = key === 'Backspace' ? this.typed.slice(0, -1) : this.typed + (key === 'Enter' ? '\n' : key);
  }

  noteStored(): void {
    wasStoredIn(this.ground);
  }

  /** The source with the last letters, for what goes on to use it. */
  protected get latest(): string {
    return this.surface?.read() ?? this.source;
  }

  /** Opens the editor, or another one in its place. Whoever closes the window waits for it, as it has the letters that were typed meanwhile. */
  async write(at?: { readonly x: number; readonly y: number }): Promise<void> {
    const over = new AbortController();
    const opened = this.open(at);
    joinUnfinished({ store: () => opened.then(() => this.shared?.storeAll()) }, over.signal);
    await opened.finally(() => over.abort());
  }

  private async open(at?: { readonly x: number; readonly y: number }): Promise<void> {
    const opening = ++this.openings;
    this.isLeft = false;
    this.closeSurface();
    const surface = await this.openSurface({
      noteWritten: (replayed) => this.noteWritten(replayed),
      noteSelection: () => this.noteSelection(),
      takeFiles: (files) => void this.takeFiles(files),
    }).catch(reportError);
    // To make the editor of a long text takes long, and so does to lay it out.
    await giveWay();
    if (!surface) {
      if (opening === this.openings) this.giveUpWriting();
      return;
    }
    if (opening !== this.openings || (this.isLeft ? !this.isWritable : this.isReadonly)) {
      surface.destroy();
      return;
    }
    this.surface = surface;
    surface.follow(this.source);
    this.shared = new SharedText(this, surface);
    this.redraw();
    this.redrawNow();
    // Only a text that lies on the page has a place under the pointer.
    surface.placeCaret(at);
    if (this.isLeft) {
      this.writeTyped(surface, this.shared);
      this.closeSurface();
      return;
    }
    this.placeTools();
    this.editor.canvas.holder.addEventListener('scroll', this.placeTools, { passive: true });
    // A user who has come in by a double click on the title writes that meanwhile.
    if (!this.writings.some(({ name }) => name)) surface.focus();
    this.writeTyped(surface, this.shared);
    surface.showPeers(this.peers.all);
    this.noteSelection();
  }

  /** There is no editor to be had: what was meant for it lies in the drawer, and the next letters go nowhere else. */
  private giveUpWriting(): void {
    const { stored = '', written = '' } = this.takenOver ?? {};
    const words = [withoutSigns(written) === stored ? '' : withoutSigns(written), this.typed];
    this.takenOver = undefined;
    this.typed = '';
    this.presence.leave();
    keepLostWords('The editor of this text could not be loaded. Restart Quazel to write here.', words.filter(Boolean).join('\n'));
  }

  /** Writes what the user has written before the editor was there. */
  private writeTyped(surface: OpenSurface, shared: SharedText): void {
    if (this.takenOver) shared.take(this.takenOver);
    this.takenOver = undefined;
    if (this.typed) surface.type(this.typed);
    this.typed = '';
  }

  /** Only those write who may. */
  applyPeerSignal(from: string, data: unknown, canEdit: boolean): void {
    this.peers.hear(from, canEdit ? Object(data).caret : null);
    if (!this.surface) return;
    this.surface.showPeers(this.peers.all);
    // In a table the mark on a letter may wrap a row otherwise, after the last drawing of the text.
    this.takeSize(this.neededSize ?? {});
  }

  protected noteSelection(): void {
    this.peers.tell();
    this.updateToolbar();
  }

  protected updateToolbar(): void {
    this.editor.updateQuickSettings();
  }

  /** Follows what others may have written, after each drawing. */
  override laidOut(): void {
    const { shared } = this;
    const fit = () => this.takeSize(this.neededSize ?? {});
    if (shared?.joinAhead())
      setTimeout(() => {
        if (this.shared !== shared) return;
        // What stores the text meanwhile has followed already.
        shared.follow();
        fit();
      });
    else if (shared?.follow()) fit();
    this.placeTools();
  }

  /** What one writes with stands above the text, and stays in sight while that is scrolled. */
  private readonly placeTools = (): void => {
    if (!this.surface) return;
    const { floats, holder } = this.editor.canvas;
    const [text, room] = [this.ground.getBoundingClientRect(), holder.getBoundingClientRect()];
    const tools = floats.querySelector<HTMLElement>(':scope > .editor-quick-settings');
    const most = Math.max(8, room.width - (tools?.offsetWidth ?? 0) - 8);
    floats.classList.add('is-writing');
    floats.style.setProperty('--written-top', `${Math.min(Math.max(text.top - room.top - 52, 8), room.height - 60)}px`);
    floats.style.setProperty('--written-left', `${Math.min(Math.max(text.left - room.left, 8), most)}px`);
  };

  /** Links open outside, and pictures in full size, for whoever has all of the content. */
  protected readonly press = (event: MouseEvent): void => {
    const target = event.target as Element;
    const link = target.closest('a');
    const isWriting = this.surface !== undefined && !event.ctrlKey && !event.metaKey;
    if (link) event.preventDefault();
    if (isWriting) return;
    if (link) this.openLink(link.getAttribute('href') ?? '');
    else if (target instanceof HTMLImageElement) this.viewPicture(target);
  };

  protected openLink(address: string): void {
    openAddress(address);
  }

  /** The text as prompts quote it: in one line. */
  protected get quoted(): string {
    return this.source.replaceAll("'", "\\'").replaceAll('\n', '\\n');
  }

  /** The document for a template of the store, which has the pictures of the project too; null when it names none. */
  getStoreExportData(data: string, storeTemplateID: string): string | null {
    return picturesInStore(this.editor, data, storeTemplateID, this.form === encodedJSON);
  }

  private viewPicture(picture: HTMLImageElement): void {
    const shown = [...this.ground.querySelectorAll<HTMLImageElement>('.written-text img[src]')].filter(
      ({ offsetWidth }) => offsetWidth > 0,
    );
    const pictures = shown.includes(picture) ? shown : [picture];
    const items = pictures.map(({ currentSrc, src, alt }) => ({ src: currentSrc || src, href: src, name: alt }));
    if (canViewPictures()) void viewPictures(items, pictures.indexOf(picture));
    else window.open(picture.src, '_blank', 'noopener');
  }

  /** Puts files into the library, and then into the text. A user who may not add to the library is told so there. */
  private async takeFiles(files: readonly File[]): Promise<void> {
    const library = this.insertFile && (await this.editor.use('imageController'));
    for (const storing of library?.addFiles(files, this.shownFiles) ?? []) {
      const stored = await storing;
      if (stored) this.insertFile?.(stored.image);
    }
  }

  private noteWritten(replayed?: Replayed): void {
    this.shared?.note(replayed);
    this.fitWhileWritten();
  }

  private closeSurface(): void {
    const { shared, surface } = this;
    if (!surface) return;
    const { floats, holder } = this.editor.canvas;
    holder.removeEventListener('scroll', this.placeTools);
    floats.classList.remove('is-writing');
    this.shared = undefined;
    shared?.close();
    this.surface = undefined;
    this.peers.tell();
    this.redraw();
    this.redrawNow();
    surface.destroy();
  }

  private isAt({ clientX, clientY, target }: PointerEvent): boolean {
    const { left, right, top, bottom } = this.ground.getBoundingClientRect();
    const isButton = (target as Element).closest?.('button') != null;
    return !isButton && clientX > left && clientX < right && clientY > top && clientY < bottom;
  }
}
