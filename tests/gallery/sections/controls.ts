/*
 * Lays out the form controls in the places they are used: a properties panel, a selection with
 * differing values, a disabled group, a dialog body and a plain form. Nearly all of them are bound
 * to one module-level object of values. A control writes through its property, the property stores
 * the value and calls refill, and the caller's new drawing hands fresh values to the controls.
 */
import { html } from 'lit';
import {
  checkBox,
  choice,
  dropDown,
  numberBox,
  type Property,
  panelSection,
  searchField,
  slider,
  switchBox,
  textArea,
  textField,
  toggleButton,
} from '#common/widgets/controls.ts';

export const title = 'Form controls';

/**
 * The keys are what gets stored and the texts are what is shown. The type of the stored fill type
 * is taken from these keys, so removing one that is in use fails the type check.
 */
const fillTypes = { solid: 'Solid', 'linear-vertical': 'Down', 'linear-horizontal': 'Across', radial: 'Radial', none: 'None' };
const sides = {
  all: { label: 'All sides', icon: 'border-outer' },
  top: { label: 'Top', icon: 'border-top' },
  right: { label: 'Right', icon: 'border-right' },
  bottom: { label: 'Bottom', icon: 'border-bottom' },
  left: { label: 'Left', icon: 'border-left' },
} as const;
/**
 * Plain strings are enough for a choice without icons, while the sides above give a label and an
 * icon for each option.
 */
const aligns = { left: 'Left', center: 'Centre', right: 'Right' };
/**
 * Several controls share one entry on purpose or by convenience, so changing one moves the others
 * after the refill. The radius, for example, feeds Radius and both Width boxes, and autosave also
 * feeds "Snap to grid". The casts widen the three keyed entries from plain strings to the keys of
 * their option tables, which the drop-downs and choices need.
 */
const values = {
  x: 328,
  y: 104,
  width: 240,
  height: 392,
  angle: 0,
  radius: 8,
  opacity: 0.6,
  fillType: 'solid' as keyof typeof fillTypes,
  side: 'all' as keyof typeof sides,
  align: 'left' as keyof typeof aligns,
  isBold: true,
  isItalic: false,
  autosave: true,
  sound: false,
  title: 'Checkout redesign',
  email: 'mara.olsen@',
  hint: 'Ask every participant for one thing they would keep.',
  search: 'Interview',
  isFillOpen: true,
  isBorderOpen: false,
};

/**
 * An undefined value stands for a selection whose members differ. Since write drops what it gets,
 * these controls have no stored value to change, and one object can serve them all.
 */
const mixed = { value: undefined, write() {} };

/**
 * Runs again for each drawing, so nothing that must survive a refill may be kept inside it.
 */
export const template = (refill: () => void) => {
  // Ties the type of the value to the name: 'x' gives a property of a number and 'isBold' one of a
  // boolean, so a control of the wrong kind is refused by the type check. The value is a snapshot
  // taken during the drawing, not a live link.
  const property = <Name extends keyof typeof values>(name: Name): Property<(typeof values)[Name]> => ({
    value: values[name],
    write(value) {
      // The store must come before refill. The other way round, a caller that draws at once would
      // read the old value and show the control unchanged.
      values[name] = value;
      refill();
    },
  });
  return html`
    <section>
      <h2 class="qz-heading">Panel</h2>
      <div class="qz-on-bench">
        <div class="qz-section-body">
          ${numberBox('X', property('x'))} ${numberBox('Y', property('y'))} ${numberBox('W', property('width'))}
          ${numberBox('H', property('height'))} ${numberBox('Rotation', property('angle'), { icon: 'angle', unit: '°', min: -360, max: 360 })}
          ${numberBox('Radius', property('radius'), { icon: 'border-radius', unit: 'px' })}
        </div>
        ${panelSection('Fill', property('isFillOpen'), [
          dropDown('Type', property('fillType'), fillTypes, { width: 'wide' }),
          slider('Opacity', property('opacity')),
          choice('Side', property('side'), sides),
          dropDown('Style', property('fillType'), fillTypes),
          numberBox('Width', property('radius'), { unit: 'px' }),
          choice('Align', property('align'), aligns),
        ])}
        ${panelSection('Border', property('isBorderOpen'), numberBox('Width', property('radius')))}
      </div>
    </section>
    <section>
      <h2 class="qz-heading">Where the selection differs</h2>
      <div class="qz-on-bench">
        <div class="qz-section-body">
          ${numberBox('W', mixed)} ${numberBox('H', mixed)} ${dropDown('Type', mixed, fillTypes)}
          ${switchBox('Shadow', mixed)} ${choice('Align', mixed, aligns)} ${slider('Opacity', mixed)} ${checkBox('Snap', mixed)}
        </div>
      </div>
      <h2 class="qz-heading">Disabled</h2>
      <div class="qz-on-bench">
        <div class="qz-section-body">
          ${numberBox('W', property('width'), { disabled: true })} ${dropDown('Type', property('fillType'), fillTypes, { disabled: true })}
          ${switchBox('Autosave', property('autosave'), { disabled: true })} ${checkBox('Snap', property('sound'), { disabled: true })}
          ${slider('Opacity', property('opacity'), { disabled: true })}
        </div>
      </div>
    </section>
    <section>
      <h2 class="qz-heading">In a dialog</h2>
      <div class="qz-dialog-body qz-form">
        ${textField('Project title', property('title'))}
        <label class="qz-label">Fill ${dropDown('Fill', property('fillType'), fillTypes)}</label>
        ${switchBox('Autosave', property('autosave'))}
      </div>
    </section>
    <section>
      <h2 class="qz-heading">Texts</h2>
      ${textField('Project title', property('title'))}
      ${textField('Email', property('email'), { error: 'Invalid E-mail address' })}
      ${textArea('Instructions', property('hint'))}
      ${searchField('Search boards', property('search'), { shortcut: 'Ctrl+K' })}
      <h2 class="qz-heading">On and off</h2>
      <div class="qz-line">${switchBox('Autosave', property('autosave'))} ${switchBox('Notification sound', property('sound'))}</div>
      <div class="qz-line">${checkBox('Snap to grid', property('autosave'))} ${checkBox('Show rulers', property('sound'))}</div>
      <div class="qz-line">
        <label class="qz-check"><input type="radio" name="pages" checked />This page</label>
        <label class="qz-check"><input type="radio" name="pages" />All pages</label>
      </div>
      <div class="qz-line">
        ${toggleButton('Bold', property('isBold'), 'bold')} ${toggleButton('Italic', property('isItalic'), 'italic')}
      </div>
    </section>
  `;
};
