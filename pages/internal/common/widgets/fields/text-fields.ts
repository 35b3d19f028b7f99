import { html, nothing, type TemplateResult } from 'lit';
import { live } from 'lit/directives/live.js';
import { icon } from '../../icons.ts';
import { indentSelected } from '../../utils/indenting.ts';
import { restShortcuts, wakeShortcuts } from '../canvas-focus.ts';
import { edits, type Notation, settled } from './edit.ts';
import { type ControlPlacing, type Property, widthClass } from './property.ts';

export interface TextOptions extends ControlPlacing {
  readonly placeholder?: string;
  readonly maxLength?: number;
  /** What is wrong with the text, shown under the field. */
  readonly error?: string;
  /** What stands around it says what it is: only a screen reader names it. */
  readonly isBare?: boolean;
}

const text: Notation<string> = { toText: String, toValue: String, isPreviewedTyping: true, isWords: true };

/** Half of one address and half of another are none. */
const whole = { ...text, isWords: false };

/** A field under its label, as dialogs and pages have them. */
export function textField(label: string, property: Property<string>, options: TextOptions & { type?: string } = {}): TemplateResult {
  const { id, type = 'text', disabled = false, maxLength, error, isBare = false } = options;
  const notation = type === 'text' ? text : whole;
  return html`<label class="qz-label ${widthClass(options)}"
    >${isBare ? nothing : label}<span class="qz-field"
      ><input
        id=${id ?? nothing}
        aria-label=${isBare ? label : nothing}
        type=${type}
        placeholder=${placeholderOf(property, options)}
        maxlength=${maxLength ?? nothing}
        aria-invalid=${Boolean(error)}
        aria-description=${error ?? nothing}
        ?disabled=${disabled}
        .value=${settled(property, notation)}
        @focus=${edits(property, notation)} /></span
    >${errorLine(error)}</label
  >`;
}

export interface AreaOptions extends TextOptions {
  readonly rows?: number;
  /** Code in this face: lines do not wrap, Tab indents them, and the field is as high as they are. */
  readonly codeFont?: string;
}

const indent = (event: KeyboardEvent) => {
  if (event.key !== 'Tab' || event.ctrlKey || event.altKey) return;
  event.preventDefault();
  indentSelected(event.currentTarget as HTMLTextAreaElement, event.shiftKey);
};

/** Enter begins a new line; the text is written when the user leaves it. */
export function textArea(label: string, property: Property<string>, options: AreaOptions = {}): TemplateResult {
  const { id, rows = 3, disabled = false, maxLength, error, codeFont, isBare = false } = options;
  return html`<label class="qz-label ${widthClass(options)}"
    >${isBare ? nothing : label}<textarea
      class="qz-field qz-scroll ${codeFont === undefined ? '' : 'is-code'}"
      style=${codeFont === undefined ? nothing : `font-family: ${codeFont}`}
      wrap=${codeFont === undefined ? nothing : 'off'}
      spellcheck=${codeFont === undefined ? nothing : 'false'}
      @keydown=${codeFont === undefined ? nothing : indent}
      id=${id ?? nothing}
      aria-label=${isBare ? label : nothing}
      rows=${rows}
      placeholder=${placeholderOf(property, options)}
      maxlength=${maxLength ?? nothing}
      aria-invalid=${Boolean(error)}
      aria-description=${error ?? nothing}
      ?disabled=${disabled}
      .value=${settled(property, text)}
      @focus=${edits(property, text)}
    ></textarea
    >${errorLine(error)}</label
  >`;
}

/** Writes at every letter, for lists that filter while one types. */
export function searchField(
  label: string,
  { value = '', write }: Property<string>,
  options: ControlPlacing & { shortcut?: string; placeholder?: string } = {},
): TemplateResult {
  const { id, disabled = false, shortcut, placeholder } = options;
  return html`<label class="qz-field ${widthClass(options)}"
    >${icon('search')}<input
      id=${id ?? nothing}
      type="search"
      aria-label=${label}
      placeholder=${placeholder ?? label}
      ?disabled=${disabled}
      .value=${live(value)}
      @input=${({ currentTarget }: Event) => write((currentTarget as HTMLInputElement).value)}
      @focus=${restShortcuts}
      @blur=${wakeShortcuts}
    />${shortcut && !placeholder ? html`<span class="qz-key" aria-hidden="true">${shortcut}</span>` : nothing}</label
  >`;
}

const placeholderOf = ({ value }: Property<string>, { placeholder }: TextOptions) =>
  value === undefined ? 'Mixed' : (placeholder ?? nothing);

const errorLine = (error?: string) => (error ? html`<span class="qz-error" role="alert">${icon('alert-circle')}${error}</span>` : nothing);
