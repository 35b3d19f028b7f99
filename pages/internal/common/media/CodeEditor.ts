import './CodeEditor.css';
import { sanitise } from '../utils/sanitise.ts';

export interface CodeEditorOptions {
  /** The text to start with. */
  value?: string;
  /** Turns the text into markup. */
  highlighter: (text: string) => string;
}

/** A small code editor: the user types in a clear field over a highlighted copy of its text. */
export class CodeEditor {
  readonly root: HTMLElement;
  readonly textarea = document.createElement('textarea');
  readonly pre = document.createElement('pre');
  value = '';
  private updated?: (value: string) => void;

  constructor(
    selector: string,
    readonly options: CodeEditorOptions,
  ) {
    const root = document.querySelector<HTMLElement>(selector);
    if (!root) throw new Error(`There is no ${selector} for the code editor`);
    this.root = root;
    root.classList.add('rootCodeEditor');
    this.textarea.className = 'textareaCodeEditor';
    this.textarea.spellcheck = false;
    this.textarea.ariaLabel = 'Code';
    this.textarea.addEventListener('input', () => this.update(this.textarea.value));
    this.pre.className = 'preCodeEditor';
    this.pre.ariaHidden = 'true';
    root.append(this.textarea, this.pre);
    this.update(options.value ?? '');
  }

  /** Called with the text after every change. */
  onUpdate(callback: (value: string) => void): void {
    this.updated = callback;
  }

  update(value: string): void {
    this.value = value;
    this.textarea.value = value;
    // The line break gives an empty last line its height.
    this.pre.innerHTML = `${sanitise(this.options.highlighter(value))}\n`;
    this.updated?.(value);
  }
}
