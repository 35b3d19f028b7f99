/*
 * Turns the stored formats of a document into output specs from which ProseMirror builds elements.
 * Blocks and table parts mark with 0 the place where their nested content goes, while objects
 * bring their whole content along. Stored ids, widths and values are written into data attributes
 * beside the visible styling, so the element itself holds them.
 */
import type { DOMOutputSpec } from '@tiptap/pm/model';
import { colorOr } from '#common/utils/colours.ts';
import type { Formats } from '#contract/powerups/rich-text.ts';
import type { FormatLooks } from '../writing/rich-text/looks.ts';
import { codeFrame, pageFrame } from './frames.ts';

/** The types of callouts, each with its name. */
export const calloutTypes = { info: 'Note', success: 'Tip', warning: 'Warning', danger: 'Danger' } as const;

export interface Badge {
  id?: string;
  bgcolor?: string;
  txtcolor?: string;
  num?: number;
}

export interface Button {
  label?: string;
  bgcolor?: string;
  txtcolor?: string;
  bordercolor?: string;
  radius?: number;
}

/** An object can be copied along with the text around it: its element carries what is stored. */
const objectLook =
  (name: string, look: (value: Formats) => readonly [attributes: Record<string, unknown>, content: DOMOutputSpec | string]) =>
  ({ value, formats }: Formats): DOMOutputSpec => {
    // A value of null or undefined becomes an empty object here, so a look can destructure it and
    // use its defaults.
    const [attributes, content] = look(Object(value));
    return ['span', { 'data-object': name, 'data-value': JSON.stringify({ value, formats }), ...attributes }, content];
  };

/** What a document component shows besides what every document can. */
export const looks: FormatLooks = {
  callout: ({ type }) => ['div', { class: 'written-callout', 'data-type': type }, 0],
  flexTable: () => ['div', { class: 'flex-table' }, 0],
  flexCell: () => ['div', 0],
  // ProseMirror accepts a 0 only as the sole child of its parent, so the rows need a tbody of
  // their own beside the colgroup.
  table: ({ id, widths }) => ['table', { 'data-id': id }, ['colgroup', ...columns(widths)], ['tbody', 0]],
  tableRow: ({ id }) => ['tr', { 'data-id': id }, 0],
  tableHeader: (cell) => ['th', spans(cell), 0],
  tableCell: (cell) => ['td', spans(cell), 0],
  qzlabel: objectLook('qzlabel', ({ text }) => [{ class: 'written-label' }, String(text ?? '')]),
  qznumbering: objectLook('qznumbering', (value) => {
    const { bgcolor, txtcolor, num } = value as Badge;
    const style = `background: ${colorOr(bgcolor, '#1f6feb')}; color: ${colorOr(txtcolor, '#ffffff')}`;
    return [{ class: 'written-badge', style }, String(num ?? '')];
  }),
  qzbutton: objectLook('qzbutton', (value) => {
    const { label, bgcolor, txtcolor, bordercolor, radius } = value as Button;
    const colors = `background: ${colorOr(bgcolor, '#006a4d')}; color: ${colorOr(txtcolor, '#ffffff')}`;
    // A missing or non-numeric radius gives NaN and then 0, so the style stays valid: "8" becomes
    // 8px, undefined 0px.
    const style = `${colors}; border-color: ${colorOr(bordercolor, 'transparent')}; border-radius: ${Number(radius) || 0}px`;
    return [{ class: 'written-button', style }, String(label ?? '')];
  }),
  qzhtmlframe: objectLook('qzhtmlframe', ({ block }) => [{ class: 'written-html' }, codeFrame(String(block ?? ''))]),
  // Built without objectLook, as the frame takes its size from the formats, which a look is not
  // given.
  embedframe({ value, formats }) {
    const stored = JSON.stringify({ value, formats });
    const frame = pageFrame(String(value ?? ''), Object(formats));
    return ['div', { 'data-object': 'embedframe', 'data-value': stored }, frame];
  },
};

/**
 * A column without a positive width still gets its col, or later widths would shift: [120, 0, 80]
 * sizes the first and third. ProseMirror omits attributes that are null.
 */
const columns = (widths: unknown): DOMOutputSpec[] =>
  Array.isArray(widths) ? widths.map((width) => ['col', { style: Number(width) > 0 ? `width: ${Number(width)}px` : null }]) : [];

const spans = ({ id, colspan, rowspan, colwidth }: Formats) => ({
  'data-id': id,
  colspan: Number(colspan) > 1 ? colspan : null,
  rowspan: Number(rowspan) > 1 ? rowspan : null,
  'data-widths': Array.isArray(colwidth) ? colwidth.join() : null,
});
