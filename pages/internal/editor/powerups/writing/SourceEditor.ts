/*
 * Keeps a CodeMirror view over a plain source string and passes on what happens in it. The user's
 * changes run through the update listener to noteWritten, while texts that come in through
 * follow() carry the fromOutside mark, which keeps them from being reported and from moving the
 * carets of peers. Beside the live state stands a second one, own, which follow() leaves alone.
 * When undo or redo meets words that came in since, the step is replayed on own, and its texts are
 * handed to noteWritten so that the listener there can join them.
 */
import {
  cursorLineBoundaryForward,
  defaultKeymap,
  history,
  historyKeymap,
  indentWithTab,
  redo,
  selectLineBoundaryForward,
  undo,
} from '@codemirror/commands';
import { bracketMatching, indentOnInput, type LanguageSupport, syntaxHighlighting } from '@codemirror/language';
import {
  Annotation,
  Compartment,
  EditorState,
  type Extension,
  type StateCommand,
  StateEffect,
  StateField,
  Transaction,
} from '@codemirror/state';
import { Decoration, drawSelection, EditorView, keymap, lineNumbers, WidgetType } from '@codemirror/view';
import { classHighlighter } from '@lezer/highlight';
import { keepWhole } from '#common/kept/fields.ts';
import { caretSigns } from '#common/utils/word-hunks.ts';
import { changesBetween } from './changes-between.ts';
import { caretElement, type PeerCaret, peerMark } from './PeerCarets.ts';
import { type Replayed, withoutSigns } from './SharedText.ts';
import { barHeight, filesOnly, type Hears, type OpenSurface } from './Writable.ts';

export interface SourceEditorLook {
  readonly language?: LanguageSupport | undefined;
  readonly hasLineNumbers?: boolean;
  readonly wraps?: boolean;
}

const showPeers = StateEffect.define<readonly PeerCaret[]>();

class PeerWidget extends WidgetType {
  constructor(private readonly peer: PeerCaret) {
    super();
  }

  override toDOM(): HTMLElement {
    return caretElement(this.peer);
  }
}

/** What others write arrives after their caret, which stands behind it already. */
const peerCarets = StateField.define<readonly PeerCaret[]>({
  create: () => [],
  update(peers, transaction) {
    const told = transaction.effects.find((effect) => effect.is(showPeers));
    if (told) return told.value;
    // Only what is written here shifts the carets: one at 10 moves to 13 when three letters go in
    // at 4.
    if (!transaction.docChanged || transaction.annotation(fromOutside)) return peers;
    const { changes, startState } = transaction;
    // mapPos throws for a position beyond the old document, hence the limit. A letter put in
    // exactly at a caret leaves that caret before it.
    return peers.map((peer) => ({ ...peer, place: changes.mapPos(Math.min(peer.place, startState.doc.length)) }));
  },
  provide: (field) =>
    EditorView.decorations.compute([field, 'doc'], (state) => {
      const caretOf = (peer: PeerCaret) => {
        const { from, text } = state.doc.lineAt(Math.min(peer.place, state.doc.length));
        const mark = peerMark(peer, text, peer.place - from);
        // Without a letter to mark, the caret becomes an element at the start of the line; side 1
        // draws it behind the user's own caret there.
        if (!mark) return Decoration.widget({ widget: new PeerWidget(peer), side: 1 }).range(from);
        return Decoration.mark({ attributes: mark.attributes }).range(from + mark.from, from + mark.to);
      };
      // The peers come in no order of place, and a set needs sorted ranges: true has them sorted.
      return Decoration.set(state.field(field).map(caretOf), true);
    }),
});

const fromOutside = Annotation.define<boolean>();

/** A text written as its source, such as code or markdown. */
export class SourceEditor implements OpenSurface {
  readonly view: EditorView;
  private readonly look = new Compartment();
  /** As the user's last step has left it. Once that was taken back, it is without what others have written. */
  private own: EditorState;

  constructor(text: string, label: string, look: SourceEditorLook, { noteWritten, noteSelection, takeFiles }: Hears) {
    const written = EditorView.updateListener.of(({ docChanged, selectionSet, transactions }) => {
      // One change of the user's among several is enough to report the update. The view holds the
      // new state by now, which replayedBy relies on.
      if (docChanged && !transactions.every((each) => each.annotation(fromOutside))) noteWritten(this.replayedBy(transactions));
      if (docChanged || selectionSet) noteSelection();
    });
    // Of a step whose words stand otherwise among those of others by now, the editor knows nothing any more.
    const orOwn = (replay: StateCommand) => (view: EditorView) => {
      // Where the history of the view can do the step, the update listener reports it. Otherwise
      // the view stays as it is and no update comes, so the step on own is reported from here.
      if (replay(view)) return true;
      const replayed = this.replayOwn(replay, view.state);
      if (replayed) noteWritten(replayed);
      return replayed !== undefined;
    };
    const historyKeys = historyKeymap.map((key) => {
      // Bindings are matched by their command, so the other history keys keep theirs.
      const replay = [undo, redo].find((each) => each === key.run);
      return replay ? { ...key, run: orOwn(replay) } : key;
    });
    // The first binding that answers true wins: End has to stand before defaultKeymap, which binds
    // that key too.
    const state = EditorState.create({
      doc: text,
      extensions: [
        history(),
        drawSelection(),
        indentOnInput(),
        bracketMatching(),
        syntaxHighlighting(classHighlighter),
        keymap.of([{ key: 'End', run: toRowEnd(false), shift: toRowEnd(true) }, indentWithTab, ...defaultKeymap, ...historyKeys]),
        EditorView.contentAttributes.of({ 'aria-label': label, spellcheck: 'false' }),
        EditorView.domEventHandlers({ paste: (event) => takeFiles(filesOnly(event.clipboardData) ?? []) }),
        EditorView.scrollMargins.of(() => ({ top: barHeight, bottom: barHeight })),
        written,
        peerCarets,
        this.look.of(extensionsOf(look)),
      ],
    });
    this.own = state;
    this.view = new EditorView({ state });
    keepWhole(this.view.contentDOM, this);
  }

  /** Nothing where nobody else has written since the user's last step. */
  private replayedBy([change]: readonly Transaction[]): Replayed | undefined {
    const replay = change?.isUserEvent('undo') ? undo : change?.isUserEvent('redo') ? redo : undefined;
    // An equal text means that nothing came in between, so the undo of the view is already the
    // whole truth.
    const isAlone = !change || !replay || change.startState.doc.eq(this.own.doc);
    const replayed = isAlone ? undefined : this.replayOwn(replay, change.startState);
    // After a replay own has moved by itself. Taking the state of the view then would mix the
    // words of others into it.
    if (!replayed) this.own = this.view.state;
    return replayed;
  }

  /**
   * Runs undo or redo on own without touching the view. If the text was "a", the user added "b"
   * and somebody put "X" in front, an undo gives before "ab", after "a" and current "Xab".
   */
  private replayOwn(replay: StateCommand, { doc: current }: EditorState): Replayed | undefined {
    const { own } = this;
    const dispatch = ({ state }: Transaction) => {
      this.own = state;
    };
    // The command dispatches before it returns, so this.own is the new state below, while the
    // local own is still the old one. With nothing to replay, both stay.
    if (!replay({ state: own, dispatch })) return undefined;
    const [before, after] = [own.doc.toString(), this.own.doc.toString()];
    return { before, after, current: current.toString() };
  }

  get isComposing(): boolean {
    return this.view.composing;
  }

  read(hasSigns = false): string {
    const { doc, selection } = this.view.state;
    const text = doc.toString();
    const { from, to } = selection.main;
    const [start, end] = caretSigns as unknown as [string, string];
    // With "el" selected in "hello", the signs stand at 1 and behind 3. They follow the order of
    // the text, so a selection made backwards loses its direction.
    return hasSigns ? text.slice(0, from) + start + text.slice(from, to) + end + text.slice(to) : text;
  }

  show(look: SourceEditorLook): void {
    this.view.dispatch({ effects: this.look.reconfigure(extensionsOf(look)) });
  }

  follow(text: string): void {
    const [start = '', end = ''] = caretSigns;
    // The start sign lies before the end sign and must not count: in "hello" with "el" between
    // signs, the end is found at 4 and becomes 3.
    const place = (sign: string) => withoutSigns(text.slice(0, text.indexOf(sign))).length;
    const selection = text.includes(start) && text.includes(end) ? { selection: { anchor: place(start), head: place(end) } } : {};
    const changes = changesBetween(this.read(), withoutSigns(text));
    // The selection counts in the new text. Without signs, the editor carries the old one through
    // the changes. Kept out of the history, the words of others are not taken back by the user's
    // undo.
    this.view.dispatch({ changes, ...selection, annotations: [fromOutside.of(true), Transaction.addToHistory.of(false)] });
  }

  get element(): HTMLElement {
    return this.view.dom;
  }

  placeCaret(at?: { readonly x: number; readonly y: number }): void {
    const { view } = this;
    // A point outside the text has no position, and the caret goes to the end as without a point;
    // position 0 still counts.
    const anchor = (at && view.posAtCoords(at)) ?? view.state.doc.length;
    view.dispatch({ selection: { anchor }, scrollIntoView: true });
  }

  focus(): void {
    this.view.focus();
  }

  destroy(): void {
    this.view.destroy();
  }

  showPeers(peers: readonly PeerCaret[]): void {
    this.view.dispatch({ effects: showPeers.of(peers) });
  }

  /** A step that the user can take back. */
  replace(text: string): void {
    this.view.dispatch({ changes: changesBetween(this.read(), text) });
  }

  /** Puts a text in the place of what is selected, with the caret behind it. */
  type(text: string): void {
    this.view.dispatch(this.view.state.replaceSelection(text));
  }

  insert(text: string): void {
    this.type(text);
    this.focus();
  }
}

const extensionsOf = ({ language, hasLineNumbers, wraps }: SourceEditorLook): Extension => [
  language ?? [],
  hasLineNumbers ? lineNumbers() : [],
  wraps ? EditorView.lineWrapping : [],
];

/**
 * The End key. In a line that wraps, the row ends before the space there, as the next word begins behind it. Pressed once more it leads to
 * the end of the line.
 */
const toRowEnd =
  (selects: boolean) =>
  (view: EditorView): boolean => {
    const { head: start } = view.state.selection.main;
    // This dispatches at once, so the state has to be read anew below; start keeps the place from
    // before.
    (selects ? selectLineBoundaryForward : cursorLineBoundaryForward)(view);
    const { doc, selection } = view.state;
    const { anchor, head } = selection.main;
    const { to } = doc.lineAt(head);
    if (head === to || !/\s/.test(doc.sliceString(head - 1, head))) return true;
    // In "hello world foo", wrapped before "world", the boundary is 6 and the caret goes back to
    // 5. Pressed again, start is 5 and the boundary 6 once more, so it goes to 15.
    const place = start === head - 1 ? to : head - 1;
    view.dispatch({ selection: { anchor: selects ? anchor : place, head: place }, scrollIntoView: true });
    return true;
  };
