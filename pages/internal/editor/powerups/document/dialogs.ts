/*
 * Asks for the settings of a number, a button, a block of HTML or a link, and promises the answer.
 * All go through `ask`, which keeps one draft of strings for as long as the dialog is open: fields
 * read from it, and each write changes it and redraws the form. Save hands the draft to `answer`,
 * which turns it into the typed result, or returns undefined to keep the dialog open. Cancel
 * closes without a value, so callers get undefined and should change nothing.
 */
import { html } from 'lit';
import { colorBox, type Property, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { alert } from '#common/widgets/questions.ts';
import { opaqueColor } from '../base/PowerUpToolbar.ts';
import type { Badge, Button } from './looks.ts';

/**
 * Everything is held as text, as fields deal in text; numbers and switches are converted on the
 * way in and out.
 */
type Draft = Record<string, string>;

interface Question<Answer> {
  readonly title: string;
  readonly draft: Draft;
  fields(draft: Draft, field: (name: string) => Property<string>): unknown;
  /** Nothing keeps the dialog open. */
  answer(draft: Draft): Answer | undefined;
  readonly width?: number;
}

function ask<Answer>({ title, draft, fields, answer, width = 400 }: Question<Answer>): Promise<Answer | undefined> {
  const save = (dialog: Dialog<Answer>) => {
    // What is still being typed counts.
    (document.activeElement as HTMLElement | null)?.blur();
    // The test is for undefined alone, so an answer that is empty or 0 would still close the
    // dialog.
    const given = answer(draft);
    if (given !== undefined) dialog.close(given);
  };
  return openDialog<Answer>({
    title,
    width,
    body: (dialog) => {
      const field = (name: string): Property<string> => {
        const write = (value: string) => {
          draft[name] = value;
          dialog.redraw();
        };
        return { value: draft[name] ?? '', write };
      };
      return html`<div class="qz-form">${fields(draft, field)}</div>`;
    },
    footer: (dialog) =>
      html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
        <button class="qz-btn is-main is-large" @click=${() => save(dialog)}>Save</button>`,
  });
}

/** A whole number; nothing for an empty field, and `otherwise` for anything else. */
function wholeNumber(text = '', otherwise: number): number | undefined {
  // ' 12 ' gives 12 and blanks give undefined, while '-3', '1.5' and 'abc' are no plain digits and
  // give `otherwise`.
  if (!text.trim()) return undefined;
  return /^\d+$/.test(text.trim()) ? Number(text) : otherwise;
}

const color = (label: string, property: Property<string>) =>
  html`<div class="qz-label">${label}${colorBox(label, opaqueColor(property))}</div>`;

export const askBadge = ({ num, bgcolor, txtcolor }: Badge): Promise<Badge | undefined> =>
  ask<Badge>({
    title: 'Number',
    draft: { num: String(num ?? ''), bgcolor: bgcolor ?? '#1f6feb', txtcolor: txtcolor ?? '#ffffff' },
    fields: (_draft, field) => [
      textField('Number', field('num')),
      color('Background', field('bgcolor')),
      color('Text colour', field('txtcolor')),
    ],
    answer: (draft) => {
      const num = wholeNumber(draft.num, 1);
      // An empty field leaves `num` out of the result altogether, so no key with undefined gets
      // stored. 'abc' becomes 1.
      return { ...(num !== undefined && { num }), bgcolor: draft.bgcolor, txtcolor: draft.txtcolor };
    },
  });

export const askButton = (button: Button): Promise<Button | undefined> =>
  ask<Button>({
    title: 'Button',
    draft: {
      label: button.label ?? '',
      bgcolor: button.bgcolor ?? '#006a4d',
      txtcolor: button.txtcolor ?? '#ffffff',
      bordercolor: button.bordercolor ?? '#006a4d',
      radius: String(button.radius ?? ''),
    },
    fields: (_draft, field) => [
      textField('Label', field('label')),
      color('Background', field('bgcolor')),
      color('Text colour', field('txtcolor')),
      color('Border', field('bordercolor')),
      textField('Corner radius', field('radius')),
    ],
    answer: ({ label = '', bgcolor, txtcolor, bordercolor, radius: typed }) => {
      // `void` makes this undefined whatever alert returns, and that keeps the dialog open with
      // what has been typed.
      if (!label.trim()) return void alert('Label cannot be empty');
      const radius = wholeNumber(typed, 0);
      const colors = { bgcolor, txtcolor, bordercolor };
      // The radius is left out when its field is empty, and is 0 for what is no whole number.
      return { label: label.trim(), ...colors, ...(radius !== undefined && { radius }) };
    },
  });

/**
 * Each half stands between its own pair of marks, so the same pattern finds both and leaves the
 * code between them.
 */
const [opening, closing] = [
  "<!-- lncode-start --><html><body style='margin: 0px; padding: 0px;'><!-- lncode-end -->",
  '<!-- lncode-start --></body></html><!-- lncode-end -->',
];

/** Code that is no whole page is put into one; marks tell what was added. */
export const wrapCode = (code: string): string => (code.includes('<html') ? code : opening + code + closing);
/**
 * The match must be the shortest one. A greedy match would run from the first start mark to the
 * last end mark and take the code with it. Code without marks comes back as it is.
 */
export const unwrapCode = (stored: string): string => stored.replace(/<!-- lncode-start -->[\s\S]*?<!-- lncode-end -->/g, '');

export const askCode = (stored = ''): Promise<string | undefined> =>
  ask<string>({
    title: 'HTML block',
    width: 640,
    draft: { code: unwrapCode(stored) },
    fields: (_draft, field) => textArea('Code', field('code'), { rows: 14 }),
    // Trimmed before it is wrapped, so blanks alone count as empty and keep the dialog open.
    answer: ({ code = '' }) => (code.trim() ? wrapCode(code.trim()) : void alert('Code cannot be empty')),
  });

export interface TypedLink {
  readonly address: string;
  readonly isHere: boolean;
}

/** Asks for the address of a link. An empty one takes the link away. */
export const askLink = ({ address, isHere }: TypedLink): Promise<TypedLink | undefined> =>
  ask<TypedLink>({
    title: 'Link',
    draft: { address, isHere: isHere ? 'yes' : '' },
    fields: (_draft, field) => {
      // The draft has no booleans, so the switch is held as 'yes' or an empty string and read back
      // in `answer`.
      const same = field('isHere');
      return [
        textField('Address', field('address'), { placeholder: 'example.com' }),
        switchBox('Open in the same window', { value: same.value === 'yes', write: (isOn) => same.write(isOn ? 'yes' : '') }),
      ];
    },
    // An empty address is an answer like others and closes the dialog; it differs from undefined,
    // which means that one has cancelled.
    answer: ({ address = '', isHere }) => ({ address: address.trim(), isHere: isHere === 'yes' }),
  });
