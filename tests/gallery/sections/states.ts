/*
 * Repeats one set of controls in four sections: at rest, under the pointer, with the focus and
 * disabled. Being disabled is passed as an option to the controls, while hover and focus are only
 * marked on the section and have to be brought about from outside. The same markup in each section
 * makes the states comparable side by side.
 */
import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { card } from '#common/widgets/card.ts';
import { checkBox, choice, colorBox, dropDown, numberBox, slider, switchBox, textField, toggleButton } from '#common/widgets/controls.ts';
import { tabs } from '#common/widgets/tabs.ts';

export const title = 'States';

/**
 * Holds a value fixed: write does nothing, so using a control leaves the sample data as it is.
 */
const shown = <Value>(value: Value) => ({ value, write() {} });
/**
 * One small table of options feeds the drop-down, the choice and the tabs, so 'left' is a valid
 * value for all three.
 */
const sides = { left: 'Left', right: 'Right' };

/**
 * Builds a new template on each call, with the flag handed on to every control in it. For the
 * plain buttons lit's ?disabled sets or removes the attribute, because disabled="false" would
 * still disable them.
 */
const samples = (disabled = false): TemplateResult => html`
  <div class="qz-line">
    <button class="qz-btn is-main" ?disabled=${disabled}>Main</button><button class="qz-btn" ?disabled=${disabled}>Other</button
    ><button class="qz-btn is-plain" ?disabled=${disabled}>Plain</button><button class="qz-btn is-danger" ?disabled=${disabled}>Delete</button>
  </div>
  <div class="qz-line">
    <button class="qz-tool" aria-label="Draw" ?disabled=${disabled}>${icon('pencil')}</button>
    ${toggleButton('Bold', shown(true), 'bold', { disabled })} ${checkBox('Snap', shown(true), { disabled })}
    ${switchBox('Shadow', shown(false), { disabled })}
  </div>
  <div class="qz-section-body" style="padding: 0">
    ${numberBox('Width', shown(8), { unit: 'px', disabled })} ${dropDown('Type', shown('left'), sides, { disabled })}
    ${colorBox('Fill', shown('#FFC9A3'), { disabled })} ${numberBox('Size', shown(24), { disabled })}
    ${choice('Side', shown('left'), sides, { disabled })} ${slider('Opacity', shown(0.6), { disabled })}
  </div>
  ${textField('Project title', shown('Checkout redesign'), { disabled })}
`;

/**
 * A template is only a description, so this one value can stand in three sections and lit makes
 * separate elements for each. It takes no disabled flag and is therefore left out of the disabled
 * section.
 */
const rows = html`<div class="qz-list qz-on-bench">
    <button class="qz-row">${icon('layout')}<span class="qz-clip">Cart</span></button>
    <button class="qz-row" aria-current="page">${icon('layout')}<span class="qz-clip">Sign up</span></button>
  </div>
  ${tabs('Parts', shown('left'), sides, '')}
  ${card({ name: 'Interview themes', detail: 'Edited 12m ago', icon: 'sticker-2', tools: html`<button class="qz-tool is-small" aria-label="Options">${icon('dots')}</button>` }, () => {})}`;

/** The test that takes the pictures puts all that lies in a `data-state` into that state. */
export const template = (): TemplateResult => html`
  <section><h2 class="qz-heading">At rest</h2>${samples()} ${rows}</section>
  <section data-state="hover"><h2 class="qz-heading">Under the pointer</h2>${samples()} ${rows}</section>
  <section data-state="focus"><h2 class="qz-heading">With the focus</h2>${samples()} ${rows}</section>
  <section><h2 class="qz-heading">Disabled</h2>${samples(true)}</section>
`;
