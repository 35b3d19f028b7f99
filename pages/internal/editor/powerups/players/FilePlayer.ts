import type { Answered, AnswerField } from '#contract/ai/answers.ts';
import type { ScreenPoint } from '#stage/run-gesture.ts';
import './players.css';
import { html, nothing } from 'lit';
import type { IconName } from '#common/icons.ts';
import type { FileKind } from '#common/media/media-file.ts';
import { isLibraryID, pictureAddress } from '#common/media/picture-address.ts';
import { getContrastColor } from '#common/utils/colours.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { closeToolbarOf } from '../../components/base/GeneratingToolbar.ts';
import { font, inlineStyle } from '../../components/base/kind.ts';
import type { Font } from '../../components/base/properties.ts';
import { withScheme } from '../../components/workshop/base/ask-address.ts';
import { Enterable } from '../base/Enterable.ts';
import { FieldWriting } from '../base/FieldWriting.ts';
import { placeInside } from '../base/places.ts';

/** What the files of a player are, for whoever chooses one. */
export interface PlayedFile {
  /** The kind of file, with the name that the library and users have for it. */
  readonly kind: FileKind;
  readonly noun: string;
  /** The property that says where the file came from. */
  readonly source: string;
  /** How an address ends that surely leads to one, and what the user is asked about any other. */
  readonly ending: RegExp;
  readonly question: string;
  /** The field of the AI's answer with the id of a new file, and the ending that the file's name gets besides. */
  readonly generated?: { readonly field: AnswerField; readonly ending: string };
}

interface Captioned extends Font {
  readonly textAlign?: string;
}

/** Why the file cannot be shown, as it stands on the page and in pictures of it. */
export const problemLine = (problem = ''): unknown => (problem ? html`<p class="player-problem" role="alert">${problem}</p>` : nothing);

/** Shows a file of the project or of the web, with a caption above it. */
export abstract class FilePlayer extends Enterable {
  abstract readonly file: PlayedFile;
  abstract override readonly kindIcon: IconName;
  /** The name of a file of the project, a path of the store, or a web address. */
  abstract fileID: string;
  abstract text: string;
  override readonly plainText = 'text';
  override readonly takesArrows = false;
  readonly writing = new FieldWriting(this);

  /** What shows the file, which is there. */
  protected abstract screen(address: string): unknown;

  /** The address of the file; empty for none. */
  get address(): string {
    return pictureAddress(this.fileID);
  }

  override getSaidContent(): string {
    return [this.text, isLibraryID(this.fileID) ? '' : this.fileID].filter(Boolean).join('\n');
  }

  isBlankState(): boolean {
    return !this.fileID;
  }

  /** The file with its address, by which a prototype names it. */
  getPrototypeAssets(): { id: string; url: string }[] {
    return this.address ? [{ id: this.fileID, url: this.address }] : [];
  }

  override get hasOwnColors(): boolean {
    return true;
  }

  getFileAssets(): string[] {
    return isLibraryID(String(this.fileID)) ? [this.fileID] : [];
  }

  /** Keeps a web address as its file. */
  linkTo(address: string): void {
    if (this.isReadonly) return;
    QZ_ChangeManager.edit([this], () => Object.assign(this, { fileID: withScheme(address), [this.file.source]: 'linked' }));
  }

  /** Asks for a file, and keeps it with the project. */
  async upload(): Promise<void> {
    await (await this.editor.use('imageController'))?.replaceImageForComponent(this, this.file.kind);
  }

  /** The AI has made a file, and may have named it. */
  sendGenText({ data = {} }: Answered): void {
    closeToolbarOf(this);
    const { generated, source, kind } = this.file;
    const id = generated && data[generated.field];
    if (typeof id !== 'string' || !id) return;
    const title = typeof data.generatedtitle === 'string' ? data.generatedtitle.trim() : '';
    QZ_ChangeManager.edit([this], () => {
      this.fileID = id + generated?.ending;
      if (title) this.text = title;
      if (kind === 'model') Object.assign(this, { [source]: 'upload' });
    });
  }

  writeCaption(): void {
    if (!this.isReadonly) this.writing.start('caption');
  }

  override openEditor(editor?: EditorController, event?: ScreenPoint): void {
    const caption = this.ground.querySelector<HTMLElement>('.player-caption');
    if (event && caption && placeInside(this, event).y < caption.offsetHeight) this.writeCaption();
    else super.openEditor(editor, event);
  }

  /** The user has looked at the file alone in focus mode, and is done with it. */
  override stopFocusMode(): void {
    this.presence.leave();
    super.stopFocusMode();
  }

  protected override get filling(): unknown {
    const { address } = this;
    return html`<div class="player">${this.caption()}<div class="player-stage">${address ? this.screen(address) : this.invitation()}</div></div>`;
  }

  private caption(): unknown {
    const { text } = this;
    const write = (text: string) =>
      QZ_ChangeManager.edit([this], () => {
        this.text = text;
      });
    const field = this.writing.field('caption', { label: 'Caption', text, write, mayBeEmpty: true });
    if (!field && !String(text).trim()) return nothing;
    const { textAlign } = this as unknown as Captioned;
    const style = inlineStyle(font.css(this as unknown as Font), textAlign ? { textAlign: textAlign as 'left' } : {});
    const start = ({ detail }: MouseEvent) => detail === 2 && this.writeCaption();
    const isDark = getContrastColor((this as unknown as Font).fontColor) === 'white';
    return html`<div class="player-caption ${isDark ? 'is-dark-ink' : ''}" id="${this.eid}_title" dir="auto" style=${style} @click=${start}>${field ?? text}</div>`;
  }

  private invitation(): unknown {
    const { noun } = this.file;
    const actions = this.isReadonly ? undefined : html`<button class="qz-btn" @click=${() => this.upload()}>Upload</button>`;
    return html`<div class="player-empty">${emptyState(`No ${noun} yet`, { icon: this.kindIcon, actions })}</div>`;
  }
}
