/*
 * Shows the colour and gradient fields, and a button that opens the colour picker. The values live
 * in the module, so they outlast a single drawing: a control writes into them through its property
 * and then calls refill, which leaves drawing the section anew to the caller.
 */
import { html } from 'lit';
import { colorBox, gradientBox } from '#common/widgets/fields/color-box.ts';
import { favouriteColors, openColorPicker } from '#common/widgets/fields/color-picker.ts';
import type { Property } from '#common/widgets/fields/property.ts';

export const title = 'Colours';

const values = { fill: '#FFC9A3', shadow: '#1F292580', first: '#FFC9A3', second: '#E0985F', shown: '#43A785' };

export const template = (refill: () => void) => {
  Object.assign(favouriteColors, {
    colors: ['#FFC9A3', '#E0985F', '#1F2925'],
    // Puts a new array in place instead of pushing, so a list that was read earlier stays as it
    // was.
    add: (color: string) => Object.assign(favouriteColors, { colors: [...favouriteColors.colors, color] }),
    manage() {},
  });
  // The value is read when the property is made, so a control shows a change only once it is given
  // a new property.
  const property = <Name extends keyof typeof values>(name: Name): Property<(typeof values)[Name]> => ({
    value: values[name],
    write(value) {
      values[name] = value;
      refill();
    },
  });
  const exchange = () => {
    // The right side is read in full before either assignment, so no colour is lost, and one
    // refill serves both changes.
    [values.first, values.second] = [values.second, values.first];
    refill();
  };
  // The property is made at the click, so the picker starts from the colour stored at that moment.
  const open = ({ currentTarget }: Event) => openColorPicker(currentTarget as HTMLElement, 'Shown colour', property('shown'));
  return html`
    <section>
      <h2 class="qz-heading">Fields</h2>
      <div class="qz-on-bench">
        <div class="qz-section-body">
          ${colorBox('Fill', property('fill'))} ${colorBox('Shadow', property('shadow'))}
          ${colorBox('Border', { value: undefined, write() {} })} ${colorBox('Text', property('fill'), { disabled: true })}
          ${gradientBox('Gradient', [property('first'), property('second')], exchange)}
        </div>
      </div>
    </section>
    <section style="min-height: 460px">
      <h2 class="qz-heading">Picker</h2>
      <div class="qz-line">
        <button class="qz-btn" id="open" style="--color: ${values.shown}" @click=${open}><i class="qz-swatch"></i>Pick a colour</button>
      </div>
    </section>
  `;
};

// The delay gives the button time to reach the page. If it is not there by then, nothing is
// clicked.
setTimeout(() => document.getElementById('open')?.click(), 200);
