// All that a panel or form edits properties with.
export { checkBox, choice, dropDown, type Options, switchBox, toggleButton, toolButton } from './choices.ts';
export { colorBox, colorButton, gradientBox, swatches } from './color-box.ts';
export { numberBox } from './number-box.ts';
export type { Placing, Property } from './property.ts';
export { panelSection } from './section.ts';
export { slider } from './slider.ts';
export { searchField, textArea, textField } from './text-fields.ts';
