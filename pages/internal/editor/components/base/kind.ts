// All that the file of a kind is written with.
export { html } from 'lit';
export * from '../../../common/widgets/controls.ts';
export { QZ_Component, withProperties } from '../../model/QZ_Component.ts';
export { assignVisibly } from './assign-visibly.ts';
export { box, circle, ellipse, middle, words } from './box.ts';
export { customLook } from './custom-css.ts';
export { outline, polygon } from './outline.ts';
export { PropertiesPanel } from './PropertiesPanel.ts';
export { border, customCSS, dropShadow, fill, font, look, shadow, sideBorder, spacing, text, wholeBox } from './properties.ts';
export { QuickToolbar } from './QuickToolbar.ts';
