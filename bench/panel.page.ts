import { html, render } from 'lit';
import { choice, dropDown, switchBox } from '#common/widgets/fields/choices.ts';
import { colorBox } from '#common/widgets/fields/color-box.ts';
import { numberBox } from '#common/widgets/fields/number-box.ts';
import { slider } from '#common/widgets/fields/slider.ts';
import { type Benchmark, elapsed } from './benchmark.ts';

const fillTypes = { solid: 'Solid', radial: 'Radial', none: 'None' };
const aligns = { left: 'Left', center: 'Centre', right: 'Right' };
const write = () => {};

/** 40 controls as a properties panel has them. */
const controls = (component: number) =>
  Array.from({ length: 4 }, (_, part) => [
    ...['X', 'Y', 'W', 'H'].map((label, index) => numberBox(label, { value: component + part + index, write })),
    slider('Opacity', { value: (component % 100) / 100, write }),
    dropDown('Type', { value: component % 2 ? 'solid' : 'radial', write }, fillTypes),
    dropDown('Style', { value: component % 2 ? 'none' : 'radial', write }, fillTypes),
    colorBox('Fill', { value: `#${(component + 100_000).toString().padStart(6, '0')}`, write }),
    choice('Align', { value: component % 2 ? 'left' : 'right', write }, aligns),
    switchBox('Shadow', { value: component % 2 === 0, write }),
  ]);

const place = () => document.body.appendChild(Object.assign(document.createElement('div'), { className: 'qz-section-body' }));

const ours = fillPanel();
const bare = setPlainInputs();

/**
 * Filling and showing a properties panel again, against setting the values of as many plain inputs. The same code gives 2.4 on a machine that is
 * really quiet, and up to 3.7 where others use its memory, even other virtual machines.
 */
export default { limit: 2.7, pairs: 200, ours: () => elapsed(ours, 5), bare: () => elapsed(bare, 5) } satisfies Benchmark;

/** Fills the panel for another component, hides it and shows it again. */
function fillPanel(): () => void {
  const panel = place();
  let component = 0;
  return () => {
    component += 1;
    panel.hidden = true;
    render(controls(component), panel);
    panel.hidden = false;
    panel.getBoundingClientRect();
  };
}

function setPlainInputs(): () => void {
  const panel = place();
  render(
    Array.from({ length: 40 }, () => html`<input />`),
    panel,
  );
  const inputs = panel.querySelectorAll('input');
  let component = 0;
  return () => {
    component += 1;
    panel.hidden = true;
    inputs.forEach((input, index) => {
      input.value = String(component + index);
    });
    panel.hidden = false;
    panel.getBoundingClientRect();
  };
}
