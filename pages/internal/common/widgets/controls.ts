// All that a panel or form edits properties with.
export { type ChoiceOptions, checkBox, choice, dropDown, smallButton, switchBox, toggleButton, toolButton } from './fields/choices.ts';
export { colorBox, colorButton, gradientBox, swatches } from './fields/color-box.ts';
export { numberBox } from './fields/number-box.ts';
export type { ColorProperty, ControlPlacing, Property } from './fields/property.ts';
export { panelSection } from './fields/section.ts';
export { slider } from './fields/slider.ts';
export { searchField, textArea, textField } from './fields/text-fields.ts';
