import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { type FrameField, getFieldTypeLabel } from '#contract/powerups/storyboard/fields.ts';
import type { StoryboardFrame } from '#contract/powerups/storyboard.ts';
import { formatDay } from '../planning/days.ts';

/** A field of the user's own as it reads on a frame. */
export interface FieldTag {
  readonly name: string;
  readonly text: string;
}

/** What the fields of a frame hold, without those that are empty. */
export const fieldTags = (fields: readonly FrameField[], { metadata }: StoryboardFrame): FieldTag[] =>
  fields.flatMap((field) => {
    const name = field.name || getFieldTypeLabel(field.type ?? 'text');
    const text = textOf(field.type, name, metadata[field.id] ?? '');
    return text ? { name, text } : [];
  });

/** The tag of a field. For a file it is enough to know that there is one. */
function textOf(type: string | undefined, name: string, value: string): string {
  if (type === 'checkbox') return value === 'true' ? name : '';
  if (type === 'date') return formatDay(value, 'MMM d, yy');
  return value && (type === 'audio' || type === 'video' || type === 'pdf') ? name : value;
}

export const fieldMark = ({ name, text }: FieldTag): TemplateResult =>
  html`<span class="qz-tag storyboard-field" title=${name}>${name === text ? icon('check') : ''}<span class="qz-clip">${text}</span></span>`;
