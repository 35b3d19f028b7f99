/*
 * Tries the widgets with a long English sentence and with an Arabic one that ends in Latin digits,
 * to show how they cut, wrap and align their texts. The same two functions build the markup for
 * both sentences, so a difference between the sections comes from the text alone.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { card } from '#common/widgets/card.ts';
import {
  checkBox,
  choice,
  dropDown,
  numberBox,
  panelSection,
  searchField,
  slider,
  switchBox,
  textArea,
  textField,
} from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { tabs } from '#common/widgets/tabs.ts';

export const title = 'Long texts, and texts from right to left';

/**
 * The values stay fixed, since write ignores its argument.
 */
const shown = <Value>(value: Value) => ({ value, write() {} });
const long = 'Returning customers who pay on delivery and change their address afterwards';
/**
 * The digits and brackets at the end run into text from right to left, so the order of mixed
 * directions is put to the test as well.
 */
const rightToLeft = 'إعادة تصميم صفحة الدفع للعملاء الجدد والحاليين (2027)';

/**
 * The text serves as label, value and error at once. Places with little room get a shortened form:
 * slice(0, 12) makes "Returning cu" of the long sentence. The notes join the text and the long
 * sentence on two lines, which for the Arabic one puts both directions into one field.
 */
const samples = (text: string): TemplateResult => {
  // The key 'text' is the selected one, so the drop-down shows the long label itself and not just
  // in its list.
  const options = { text, other: 'Other' };
  return html`
    <div class="qz-on-bench">
      ${panelSection(text, shown(true), [
        dropDown('Type', shown('text'), options),
        numberBox(text.slice(0, 12), shown(123_456)),
        slider(text.slice(0, 20), shown(0.4)),
        choice('Part', shown('text'), { text: text.slice(0, 20), other: 'Other' }),
        switchBox(text, shown(true)),
        checkBox('Snap', shown(false)),
      ])}
    </div>
    <div class="qz-list qz-on-bench">
      <button class="qz-row">${icon('layout')}<span class="qz-clip">${text}</span><span class="qz-count">5</span></button>
      <button class="qz-row" aria-current="page">${icon('layout')}<span class="qz-clip">${text}</span></button>
    </div>
    ${textField(text, shown(text), { error: text })} ${textArea('Notes', shown(`${text}\n${long}`))} ${searchField('Search', shown(text))}
  `;
};

/**
 * Holds the pieces that stand outside a panel. The tabs cut the text at 24 characters but keep two
 * short neighbours, so uneven widths can be seen.
 */
const parts = (text: string): TemplateResult => html`
  ${card({ name: text, detail: text, icon: 'sticker-2' }, () => {})}
  ${tabs('Parts', shown('text'), { text: text.slice(0, 24), other: 'Activity', more: 'Settings' }, '')}
  <div class="qz-message is-warning">${icon('alert-triangle')}<span>${text}</span></div>
  ${busyLine(text)} ${emptyState(text, { text, actions: html`<button class="qz-btn is-main is-large">New project</button>` })}
`;

export const template = (): TemplateResult => html`
  <section>${samples(long)}</section>
  <section>${samples(rightToLeft)}</section>
  <section>${parts(long)} ${parts(rightToLeft)}</section>
`;
