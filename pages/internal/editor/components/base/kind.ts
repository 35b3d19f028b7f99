// All that the file of a kind is written with.
export { html } from 'lit';
export * from '#common/widgets/controls.ts';
export { QZ_Component } from '../../model/QZ_Component.ts';
export { withProperties } from '../../model/with-properties.ts';
export { iconBox } from '../settingparts/icon-box.ts';
export { assignVisibly } from './assign-visibly.ts';
export { box, circle, cutBox, ellipse, ellipsePath, middle, words } from './box.ts';
export { frame, inkOnPaper, label, lines, tones, withIcon } from './control.ts';
export { customLook } from './custom-css.ts';
export { glyph } from './glyph.ts';
export { item, itemIcons, items, itemsOf, type ShownListItem, selectedItem, selectedItems, splitItems } from './items.ts';
export { insetWords, outline, polygon, polygonPath } from './outline.ts';
export { PropertiesPanel } from './PropertiesPanel.ts';
export {
  alignedText,
  border,
  corners,
  customCSS,
  dropShadow,
  evenBorder,
  fill,
  fillStyle,
  font,
  inlineStyle,
  leavesOutWords,
  namedFill,
  placeInRow,
  shadow,
  sideBorder,
  spacing,
  textIcon,
  textPadding,
  wholeBox,
} from './properties.ts';
export { QuickToolbar } from './QuickToolbar.ts';
export { colorRow, pixelRow, row } from './rows.ts';
