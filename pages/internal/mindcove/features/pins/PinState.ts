import { addPageLayer } from '#editor/canvas/view/page-layer.ts';
import { Pin } from '#editor/components/pins/Pin.ts';
import type { QZ_Page } from '#editor/model/QZ_Page.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';
import type { MessageField } from '#subjects/mentions/MessageField.ts';
import { type Candidate, mentionMembers } from '#subjects/mentions/mentions.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { MediaPlayer } from './MediaPlayer.ts';
import type { Recorder } from './Recorder.ts';

/** The dialog of one pin, from its opening to its closing. */
export interface PinDialog {
  readonly cid: string;
  readonly page: QZ_Page | null;
  readonly end: AbortController;
  readonly box: MessageField;
  recorder?: Recorder;
  player?: MediaPlayer;
  /** The picture of a reaction pin is being chosen. */
  isPicking: boolean;
  /** What is on its way to the service. */
  underWay: Promise<void> | null;
  /** The entries that the service was asked about, as text, and those of them that it does not vouch for. */
  checked: string;
  forged: readonly string[];
}

/** The state that the topics of the pins share. */
export class PinState {
  dialog: PinDialog | null = null;
  /** Holds what the dialog stands beside. */
  readonly layer: HTMLElement;
  /** What was typed and not sent, by pin. */
  readonly drafts = new Map<string, string>();
  /** The step that has brought each new pin. */
  readonly steps = new WeakMap<Pin, QZ_UndoDAO>();
  /** New pins of a Reviewer, with the id of their page. Only this window has them until something is posted there. */
  readonly ownPins = new Map<string, { readonly pin: Pin; readonly page: string }>();
  filter: 'all' | 'unresolved' | 'resolved' = 'all';

  constructor(readonly editor: BoardController) {
    this.layer = addPageLayer(editor, 'pin-layer');
  }

  get currentComp(): Pin | undefined {
    return this.dialog ? this.pinOf(this.dialog.cid) : undefined;
  }

  get candidates(): Candidate[] {
    return mentionMembers(qz_main.rtc?.memberCollection.data ?? []);
  }

  /** The service makes the entries, and vouches for their authors. */
  get hasWitness(): boolean {
    return qz_main.rtc?.isNumbered === true;
  }

  /** Reviewers too reply and react, where the service does it for them. */
  get canWrite(): boolean {
    return this.editor.rights.mayComment;
  }

  /** A page that is fetched anew has other objects, so a pin is kept by its id. */
  pinOf(cid: string): Pin | undefined {
    const component = this.editor.page?.getComponentByCID(cid);
    return component instanceof Pin ? component : undefined;
  }
}
