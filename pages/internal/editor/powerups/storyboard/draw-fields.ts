/*
 * Draws the fields that users have defined for frames: inputs for those who may edit, marks and
 * players for those who may only look. Every value is a string in the frame's metadata under the
 * field's id, and all inputs write it through the one `setframefield` change. File fields store an
 * address, from which both modes derive the player and the name shown.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { downloadStored } from '#common/media/download-stored.ts';
import { addressNow } from '#common/media/picture-address.ts';
import { checkBox, dropDown, textArea, textField, toolButton } from '#common/widgets/controls.ts';
import { dateField } from '#common/widgets/fields/date-picker.ts';
import type { Property } from '#common/widgets/fields/property.ts';
import { cutText } from '#contract/cut-text.ts';
import { type FrameField, getFieldTypeLabel } from '#contract/powerups/storyboard/fields.ts';
import { findFrame, type StoryboardFrame } from '#contract/powerups/storyboard.ts';
import { fieldMark, fieldTags } from './field-tags.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/**
 * The keys decide which field types hold a file, and the type below follows from them. A kind
 * added here also needs a look at `player`, which offers a download for whatever is neither audio
 * nor video.
 */
const fileKinds = { audio: 'music', video: 'video', pdf: 'file-type-pdf' } as const satisfies Readonly<Record<string, IconName>>;
export type FieldFileKind = keyof typeof fileKinds;
/**
 * `hasOwn` keeps names that every object inherits, such as `constructor`, from passing as a kind.
 * A field without a type counts as no file.
 */
const isFileKind = (type = ''): type is FieldFileKind => Object.hasOwn(fileKinds, type);

/** Lets the user choose a file for a field. The dialog gives way to the library, and comes back. */
type PickFile = (fieldId: string, kind: FieldFileKind) => void;

/** The user's own fields of a frame. Whoever may only look sees those that hold something. */
export function drawFields(storyboard: QZ_StoryBoard_ID, frame: StoryboardFrame, pick: PickFile): unknown {
  const fields = storyboard.settings?.storyboardSettings.customFields ?? [];
  if (fields.length === 0) return nothing;
  if (!storyboard.isReadonly)
    return html`<div class="frame-fields">${fields.map((field) => fieldInput(storyboard, frame.id, field, pick))}</div>`;
  // Readers see no file field that is empty, so the cast in `file` below meets only types that
  // passed this check.
  const isFile = ({ type, id }: FrameField) => isFileKind(type) && frame.metadata[id];
  const texts = fieldTags(
    fields.filter((field) => !isFileKind(field.type)),
    frame,
  );
  const file = (field: FrameField) =>
    html`<div class="qz-label">${nameOf(field)}${player(field.type as FieldFileKind, frame.metadata[field.id] ?? '')}</div>`;
  return html`${texts.length > 0 ? html`<div class="qz-line">${texts.map(fieldMark)}</div>` : nothing}${fields.filter(isFile).map(file)}`;
}

const nameOf = ({ name, type = 'text' }: FrameField) => name || getFieldTypeLabel(type);

function fieldInput(storyboard: QZ_StoryBoard_ID, frameId: string, field: FrameField, pick: PickFile): unknown {
  const { id: fieldId, type, placeholder = '', options = [] } = field;
  // Looks the frame up by id at each call instead of holding on to the one that was drawn, so
  // `stored` answers the value of that moment. A missing frame or value reads as an empty string.
  const held = () => (storyboard.document && findFrame(storyboard.document, frameId)?.frame.metadata[fieldId]) ?? '';
  const write = (value: string) => void storyboard.change('setframefield', { frameId, fieldId, value });
  const property: Property<string> = { value: held(), write, stored: held };
  const name = nameOf(field);
  const placing = { placeholder, width: 'wide' } as const;
  if (type === 'textarea') return textArea(name, property, placing);
  if (type === 'date') return html`<div class="qz-label">${name}${dateField(name, property)}</div>`;
  // Ticks are stored as the words `true` and `false`; whatever else is held, also nothing, shows
  // as not ticked.
  if (type === 'checkbox') return checkBox(name, { value: held() === 'true', write: (isOn) => write(String(isOn)) }, { width: 'wide' });
  if (type === 'dropdown') return html`<label class="qz-label">${name}${choices(name, property, options)}</label>`;
  if (isFileKind(type)) return fileInput(name, type, property, () => pick(fieldId, type));
  // Types without a branch of their own, `text` and unknown ones included, end here as a plain
  // text field.
  return textField(name, property, { placeholder, ...(type === 'number' && { type: 'number' }) });
}

/** One that was chosen before somebody took it out of the list stays. The mark keeps numbers in their order. */
function choices(name: string, { value = '', write }: Property<string>, options: readonly string[]): TemplateResult {
  // With the options 50 and 35 and the value 40 this gives empty, 50, 35, 40. The set drops
  // repetitions, and the filter drops each empty string except the leading one, which stands for
  // no choice.
  const all = ['', ...new Set([...options, value])].filter((option, index) => option || index === 0);
  // Objects list keys that look like whole numbers first and in rising order, so 50, 35 would
  // appear as 35, 50. As `=50` and `=35` they keep their places.
  const marked = Object.fromEntries(all.map((option) => [`=${option}`, option || '—']));
  // The mark is taken off again before writing; a lone `=` becomes the empty string and clears the
  // field.
  return dropDown<string>(name, { value: `=${value}`, write: (option) => write(option.slice(1)) }, marked);
}

function fileInput(name: string, kind: FieldFileKind, { value = '', write }: Property<string>, pick: () => void): TemplateResult {
  // Only the first letter is raised: `audio` gives `Select Audio`. The field's name joins it in
  // the label, so that several file fields can be told apart by ear.
  const select = `Select ${kind.replace(/^./, (first) => first.toUpperCase())}`;
  const choose = html`<button class="qz-btn" aria-label="${select}: ${name}" @click=${pick}>${icon('folder-open')}${select}</button>`;
  const chosen = () =>
    html`<div class="qz-line">${icon(fileKinds[kind])}<span class="qz-grow qz-clip">${fileName(value)}</span>
      ${toolButton(`Replace ${name}`, 'folder-open', pick)}${toolButton(`Remove ${name}`, 'x', () => write(''))}</div>${player(kind, value)}`;
  return html`<div class="qz-label is-wide" role="group" aria-label=${name}>${name}${value ? chosen() : choose}</div>`;
}

/**
 * A sound loads nothing until it is played, and a video only what tells its length and size, so a
 * frame with many files opens quickly.
 */
function player(kind: FieldFileKind, stored: string): TemplateResult {
  const address = addressNow(stored);
  if (kind === 'audio') return html`<audio src=${address} controls preload="none"></audio>`;
  if (kind === 'video') return html`<video src=${address} controls preload="metadata"></video>`;
  const name = fileName(stored);
  return html`<button class="qz-btn frame-file" @click=${() => downloadStored(address, name)}>${icon('download')}Download ${name}</button>`;
}

/** The name that the file has in the library, if this window has listed that; else the one in its address. */
function fileName(address: string): string {
  // Without a slash `lastIndexOf` gives -1, the slice starts at 0, and a bare id is taken whole.
  const id = address.slice(address.lastIndexOf('/') + 1);
  return qz_main.imageController?.imageCollection.find((file) => file.id === id)?.name || getFileNameFromUrl(address);
}

const longestName = 30;

export function getFileNameFromUrl(url: string): string {
  if (!url) return 'Unknown file';
  try {
    // The query is cut off before decoding, so an encoded question mark or slash stays part of the
    // name. `decodeURIComponent` throws on broken escapes, which the catch turns into `File`.
    const name = decodeURIComponent(url.slice(url.lastIndexOf('/') + 1).replace(/\?.*$/s, ''));
    if (name.length <= longestName) return name || 'File';
    // The limit decides whether a name is cut, not how long the outcome is: 25 characters, three
    // dots and `.mp3` make 32.
    return `${cutText(name, 25)}...${name.includes('.') ? name.slice(name.lastIndexOf('.')) : ''}`;
  } catch {
    return 'File';
  }
}
