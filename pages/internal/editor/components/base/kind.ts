// All that the file of a kind is written with.
export { html } from 'lit';
export { numberBox } from '../../../common/widgets/controls.ts';
export { customLook } from './custom-css.ts';
export { PropertiesPanel } from './PropertiesPanel.ts';
export { polygon } from './polygon.ts';
export { border, customCSS, dropShadow, fill, font, look, markup, shadow, sideBorder, text, wholeBox, wholeLook } from './properties.ts';
export { QuickToolbar } from './QuickToolbar.ts';
export { QZ_Component, withProperties } from './QZ_Component.ts';
