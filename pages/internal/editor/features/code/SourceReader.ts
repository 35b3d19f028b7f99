import '../../powerups/code/code.css';
import '../../powerups/writing/written.css';
import { defaultKeymap } from '@codemirror/commands';
import { bracketMatching, codeFolding, foldGutter, foldKeymap, foldService, matchBrackets, syntaxHighlighting } from '@codemirror/language';
import { Compartment, EditorState } from '@codemirror/state';
import { drawSelection, EditorView, highlightActiveLine, highlightActiveLineGutter, keymap, lineNumbers } from '@codemirror/view';
import { classHighlighter } from '@lezer/highlight';
import { render } from 'lit';
import { icon } from '#common/icons.ts';
import { loadLanguage } from '../../powerups/code/highlight.ts';
import { changesBetween } from '../../powerups/writing/changes-between.ts';

/** Some languages only say how their letters are coloured: a line folds from its last bracket that another line closes. */
const foldBrackets = foldService.of((state, start, end) => {
  for (let at = end - 1; at >= start; at--) {
    if (!'{[('.includes(state.sliceDoc(at, at + 1))) continue;
    const match = matchBrackets(state, at, 1);
    if (match?.matched && match.end && match.end.from > end) return { from: at + 1, to: match.end.from };
  }
  return null;
});

function foldMark(isOpen: boolean): HTMLElement {
  const mark = document.createElement('span');
  mark.title = isOpen ? 'Fold' : 'Unfold';
  render(icon(isOpen ? 'chevron-down' : 'chevron-right'), mark);
  return mark;
}

/** Source code to read, with a cursor in it. Its line and the brackets at it are marked. `copy` gets what the user copies of it. */
export class SourceReader {
  private readonly language = new Compartment();
  private readonly extensions = [
    EditorState.readOnly.of(true),
    EditorState.tabSize.of(4),
    EditorView.lineWrapping,
    drawSelection(),
    lineNumbers(),
    highlightActiveLine(),
    highlightActiveLineGutter(),
    bracketMatching(),
    syntaxHighlighting(classHighlighter),
    codeFolding({ placeholderText: '…' }),
    foldGutter({ markerDOM: foldMark }),
    foldBrackets,
    keymap.of([...foldKeymap, ...defaultKeymap]),
    EditorView.domEventHandlers({ copy: (event) => this.take(event), cut: (event) => this.take(event), dragstart: () => true }),
    EditorView.contentAttributes.of({ 'aria-label': 'Source code', spellcheck: 'false' }),
  ];
  private readonly view = new EditorView();
  /** The one that it shows. */
  file = '';
  private text = '';

  constructor(private readonly copy: (text: string) => void) {}

  get element(): HTMLElement {
    return this.view.dom;
  }

  /** Another file begins at its top. Of one that grows the end stays in sight, unless the user has gone elsewhere in it. */
  show(file: string, written: string, language: string): void {
    const { view, text: before } = this;
    // The view counts each end of a line as one letter.
    const text = written.replaceAll(/\r\n?/g, '\n');
    if (file === this.file && text === before) return;
    this.text = text;
    if (file !== this.file) {
      this.file = file;
      view.setState(EditorState.create({ doc: text, extensions: [...this.extensions, this.language.of([])] }));
      void loadLanguage({ id: language, name: language, ext: language }).then((support) => {
        if (support && file === this.file) view.dispatch({ effects: this.language.reconfigure(support) });
      });
      return;
    }
    const { scrollTop, clientHeight, scrollHeight } = view.scrollDOM;
    const isAtEnd = scrollTop + clientHeight > scrollHeight - 40;
    view.dispatch({ changes: changesBetween(before, text) });
    // Scrolling in the same step would only lead to where the text ended before.
    if (isAtEnd && text.startsWith(before)) view.dispatch({ effects: EditorView.scrollIntoView(text.length) });
  }

  private take(event: Event): boolean {
    event.preventDefault();
    const { from, to } = this.view.state.selection.main;
    if (from < to) this.copy(this.text.slice(from, to));
    return true;
  }
}
