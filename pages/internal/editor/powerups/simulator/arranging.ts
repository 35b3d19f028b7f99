/*
 * Builds the rows of a settings panel that edit the layout of a simulation and the controls of its
 * parameters. Each input pairs a reader of the present value with a writer that sends a
 * 'setlayout' or 'setcontrol' change, so no state is kept here. Choices go out as one line of
 * text, and `optionsIn` parses what was typed back into options.
 */
import { html } from 'lit';
import { type ChoiceOptions, dropDown, numberBox, textField } from '#common/widgets/controls.ts';
import { type ControlName, normalize, type Parameter, type SimulationModel } from '#contract/powerups/simulator/model.ts';
import { numberOf } from '#contract/powerups/simulator/runs.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { documentProperty } from '../base/PowerUpToolbar.ts';
import { controlOf, optionsOf, range } from './controls.ts';
import { columnsOf, controlsAt } from './layout.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';

const kinds: ChoiceOptions<ControlName> = {
  slider: 'Slider',
  knob: 'Knob',
  number: 'Number box',
  stepper: 'Stepper',
  toggle: 'Switch',
  select: 'Drop-down list',
  segmented: 'Buttons',
};
const sides: ChoiceOptions<ReturnType<typeof controlsAt>> = {
  right: 'Controls on the right',
  left: 'Controls on the left',
  bottom: 'Controls below',
};

type Panel = Settings<QZ_DataSimulator_ID>;

/** The controls for the layout of a simulation, and for how each of its parameters is turned. */
export function arrangement(panel: Panel): unknown[] {
  // The second component is taken just to notice it: with several selected there are no rows,
  // because they are built from the ids of one model.
  const [simulator, other] = panel.components;
  const spec = simulator?.document?.spec;
  if (!spec || other) return [];
  const model = normalize(spec).spec;
  // The writer sends an object with the one named field, so a change of the columns says nothing
  // about the side of the controls.
  const layout = <Value>(read: (model: SimulationModel) => Value, name: 'controls' | 'columns') =>
    documentProperty(
      panel,
      () => read(model),
      (each, value) => each.change('setlayout', { [name]: value }),
    );
  return [
    dropDown('Place of the controls', layout(controlsAt, 'controls'), sides, { width: 'wide' }),
    numberBox('Columns', layout(columnsOf, 'columns'), { min: 2, max: 6, decimals: 0, width: 'wide' }),
    ...model.parameters.flatMap((parameter) => parameterRows(panel, parameter)),
  ];
}

function parameterRows(panel: Panel, parameter: Parameter): unknown[] {
  const { id, label = id, group } = parameter;
  // `fieldsFor` turns the next value into the fields to change. The id goes along to name the
  // parameter they belong to.
  const property = <Value>(value: Value, fieldsFor: (value: Value) => Partial<Parameter>) =>
    documentProperty(
      panel,
      () => value,
      (simulator, next: Value) => simulator.change('setcontrol', { id, ...fieldsFor(next) }),
    );
  const control = controlOf(parameter);
  const hasChoices = control === 'select' || control === 'segmented';
  // A list or buttons would have nothing to offer without options, so they come with the control
  // when there are none. With a range from 0 to 10 and the value 4, picking 'select' sends the
  // options 0, 4 and 10.
  const choose = (name: ControlName) => ({
    control: name,
    ...((name === 'select' || name === 'segmented') && optionsOf(parameter).length === 0 && { options: firstOptions(parameter) }),
  });
  // The form that `optionsIn` reads: an option whose label equals its value is written once, as in
  // "Low = 1, 5".
  const texts = optionsOf(parameter).map(({ value, label: text }) => (text === value ? value : `${text} = ${value}`));
  return [
    html`<span class="is-wide qz-quiet qz-clip">${label}</span>`,
    dropDown(`Control of ${label}`, property(control, choose), kinds),
    textField(
      `Group of ${label}`,
      property(typeof group === 'string' ? group : '', (text) => ({ group: text.trim() })),
      {
        isBare: true,
        placeholder: 'Group',
      },
    ),
    hasChoices &&
      textField(
        `Choices of ${label}`,
        property(texts.join(', '), (text) => ({ options: optionsIn(text) })),
        {
          width: 'wide',
          placeholder: 'Low = 1, High = 2',
        },
      ),
  ];
}

/** The ends of its range, and what it is now. */
function firstOptions(parameter: Parameter): number[] {
  const { min, max, value } = range(parameter);
  // The set drops repeats and keeps the order: a value of 0 in a range from 0 to 10 leaves 0 and
  // 10.
  return [...new Set([min, value, max])];
}

/** "Low = 1, High = 2", or only numbers. */
const optionsIn = (text: string): { value: number; label: string }[] =>
  text
    .split(',')
    .map((part) => part.split('=').map((each) => each.trim()))
    .filter(([label]) => label)
    .map(([label = '', value = label]) => ({ value: numberOf(value), label }));
