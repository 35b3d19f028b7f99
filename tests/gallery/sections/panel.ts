/*
 * Puts together a full side panel for one rectangle: a head with tools, the position fields, and
 * sections for fill, border, shadow, font and link. The whole is a picture of the layout. Its
 * values are written into the template, and its controls get a write that does nothing, so no
 * state is kept and the template needs no refill.
 */
import { html } from 'lit';
import { icon } from '#common/icons.ts';
import { choice, colorBox, dropDown, numberBox, panelSection, slider } from '#common/widgets/controls.ts';

export const title = 'A whole properties panel';

/**
 * The const assertion keeps the keys and icon names as literal types. The key passed to the
 * choice, 'all', has to be one of these.
 */
const sides = {
  all: { label: 'All sides', icon: 'border-outer' },
  top: { label: 'Top', icon: 'border-top' },
  right: { label: 'Right', icon: 'border-right' },
  bottom: { label: 'Bottom', icon: 'border-bottom' },
  left: { label: 'Left', icon: 'border-left' },
} as const;
/**
 * Each option has an icon as well as a label, so this choice can be drawn with icons like the
 * sides.
 */
const aligns = {
  left: { label: 'Left', icon: 'align-left' },
  center: { label: 'Centre', icon: 'align-center' },
  right: { label: 'Right', icon: 'align-right' },
  justify: { label: 'Justified', icon: 'align-justified' },
} as const;
/**
 * Serves two drop-downs, the fill type and the border style. An edit for one therefore shows up in
 * the other.
 */
const lines = { solid: 'Solid', dashed: 'Dashed', dotted: 'Dotted', none: 'None' };
const weights = { normal: 'Normal', bold: 'Bold' };

/**
 * Wraps a fixed value in the shape of a property. A control may call write, but the next drawing
 * gives it the same value again.
 */
const shown = <Value>(value: Value) => ({ value, write() {} });
/**
 * Shared by the width of the border and the size of the font. The null states outright that there
 * is no icon, instead of leaving the option out.
 */
const pixels = { icon: null, unit: 'px' };

/**
 * The shadow boxes pair each label with the number at the same index: X 0, Y 5, Blur 5, Spread 0.
 * Labels and numbers must keep the same order and length, since a missing number would come out as
 * undefined. Link and Custom CSS get false and an empty list, which shows them as closed sections
 * without content.
 */
export const template = () => html`
  <section>
    <div class="qz-on-bench">
      <div class="qz-side">
        <header class="qz-side-head">
          <h2 class="qz-heading qz-grow">Rectangle</h2>
          <button class="qz-tool" aria-label="Add a note">${icon('note')}</button>
          <button class="qz-tool" aria-label="Lock">${icon('lock-open')}</button>
          <button class="qz-tool" aria-label="Close all sections">${icon('fold')}</button>
        </header>
        <div class="qz-section-body">
          ${numberBox('X', shown(328))} ${numberBox('Y', shown(104))} ${numberBox('W', shown(240))} ${numberBox('H', shown(392))}
          ${numberBox('Rotation', shown(0), { icon: 'angle', unit: '°' })} ${numberBox('Radius', shown(8), { icon: 'border-radius' })}
        </div>
        ${panelSection('Fill', shown(true), [
          dropDown('Type', shown('solid'), lines, { width: 'wide' }),
          colorBox('Colour', shown('#FFC9A3')),
          numberBox('Opacity', shown(100), { icon: null, unit: '%' }),
        ])}
        ${panelSection('Border', shown(true), [
          choice('Side', shown('all'), sides),
          dropDown('Style', shown('solid'), lines),
          numberBox('Width', shown(1), pixels),
          colorBox('Colour', shown('#E0985F'), { width: 'wide' }),
        ])}
        ${panelSection('Shadow', shown(true), [
          ...['X', 'Y', 'Blur', 'Spread'].map((label, index) => numberBox(label, shown([0, 5, 5, 0][index]))),
          slider('Opacity', shown(0.2)),
        ])}
        ${panelSection('Font', shown(true), [
          html`<button class="qz-field is-wide" aria-label="Font"><span class="qz-grow">Source Sans Pro</span>${icon('chevron-right')}</button>`,
          dropDown('Weight', shown('bold'), weights),
          numberBox('Size', shown(24), pixels),
          choice('Align', shown('left'), aligns),
        ])}
        ${panelSection('Link', shown(false), [])} ${panelSection('Custom CSS', shown(false), [])}
      </div>
    </div>
  </section>
`;
