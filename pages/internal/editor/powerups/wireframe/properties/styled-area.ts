/*
 * Shows a marked text as styled words in an editable element and reads it back as marks. Lit draws
 * the element empty; the directive bound to it fills it and listens. Focus opens an edit that
 * holds the property and the text of that moment, input only previews, and a press outside or the
 * loss of focus closes the edit and writes.
 */
import { html, noChange, type TemplateResult } from 'lit';
import { Directive, directive, type ElementPart } from 'lit/directive.js';
import { mergeWords } from '#common/utils/merge-words.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import type { Property } from '#common/widgets/fields/property.ts';
import { richFill, richRead, richToggle, type StyleCommand } from '../drawing/words/rich-field.ts';
import { richMarkup, richRuns } from '../drawing/words/rich-text.ts';

const commands: Readonly<Record<string, StyleCommand>> = { b: 'bold', i: 'italic', u: 'underline' };

/** A text with bold, italic and underlined words, as it looks: nobody sees its marks. It is written once, when the user leaves it. */
export const styledArea = (label: string, property: Property<string>): TemplateResult =>
  html`<div class="qz-label is-wide">
    ${label}
    <div class="qz-field qz-scroll wireframe-words" role="textbox" aria-multiline="true" aria-label=${label} contenteditable="true" ${writes(property)}></div>
  </div>`;

class Writes extends Directive {
  private field: HTMLElement | undefined;
  private property!: Property<string>;
  /** The property for which the user writes now, and what stood there first. */
  private edit: { readonly property: Property<string>; readonly before: string } | undefined;

  render(_property: Property<string>): unknown {
    // Leaves the element's content alone; the work is done in update, which is given the element.
    return noChange;
  }

  override update({ element }: ElementPart, [property]: Parameters<this['render']>): unknown {
    this.property = property;
    if (!this.field) this.start(element as HTMLElement);
    // Filling would replace what somebody is typing, so it waits while an edit is open. What
    // arrives meanwhile is merged in when the edit ends.
    if (!this.edit && this.field && richRead(this.field) !== this.stored) richFill(this.field, this.stored);
    return noChange;
  }

  private get stored(): string {
    return normal(this.property.value);
  }

  private start(field: HTMLElement): void {
    this.field = field;
    field.addEventListener('focus', () => {
      restShortcuts();
      // The edit keeps the property it began with, as update may hand over that of another widget
      // before the focus goes.
      this.edit = { property: this.property, before: richRead(field) };
      // A press on the canvas selects something else before the focus goes.
      addEventListener('pointerdown', this.press, { capture: true });
    });
    field.addEventListener('blur', () => {
      removeEventListener('pointerdown', this.press, { capture: true });
      this.finish();
      wakeShortcuts();
    });
    field.addEventListener('input', () => this.edit?.property.preview?.(richRead(field)));
    field.addEventListener('keydown', (event) => {
      const command = event.ctrlKey || event.metaKey ? commands[event.key.toLowerCase()] : undefined;
      // Stopped for every key, so that handlers further up do not take typed letters for commands.
      event.stopPropagation();
      if (event.key === 'Escape') field.blur();
      if (!command) return;
      event.preventDefault();
      richToggle(field, command);
    });
    field.addEventListener('paste', (event) => {
      event.preventDefault();
      document.execCommand('insertText', false, event.clipboardData?.getData('text/plain') ?? '');
    });
  }

  private readonly press = ({ target }: Event) => {
    if (target instanceof Node && this.field?.contains(target)) return;
    this.finish();
  };

  private finish(): void {
    const { edit, field } = this;
    if (!edit || !field) return;
    // Cleared before writing: the blur that follows a press outside then finds no edit and writes
    // nothing more.
    this.edit = undefined;
    const { property, before } = edit;
    const text = richRead(field);
    // Unchanged words write nothing. Changed ones are merged with what is stored now, which others
    // may have altered since the focus came.
    if (text !== before) property.write(mergeWords(before, text, normal(property.stored?.() ?? before)));
  }
}

/** The same styles may be marked in several ways. */
const normal = (markup = '') => richMarkup(richRuns(markup));

const writes = directive(Writes);
