/*
 * Common widgets are drawn here in the manner of Android, mostly by handing their props to the
 * matching Android widget through `drawAs`. Each skin turns the props of the common widget into
 * those of its counterpart. Dropdown and input share `field`, which also tells where the middle of
 * the box came to lie. The tab bar has no single counterpart and draws its background and cells
 * itself.
 */
import type { WireframeTheme } from '../looks/themes.ts';
import { drawTabCells } from '../pen/marks.ts';
import type { WidgetPen } from '../pen/pen.ts';
import { drawAs, fieldLabel, type LabelPosition } from '../pen/pieces.ts';
import { skin } from '../widget.ts';
import androidControls from '../widgets/android/controls.ts';
import androidPanels, { drawDestination, hasRoomForAction } from '../widgets/android/panels.ts';
import choices from '../widgets/choices.ts';
import groups from '../widgets/content/groups.ts';
import messages from '../widgets/content/messages.ts';
import controls from '../widgets/controls.ts';
import mobile from '../widgets/mobile.ts';

/**
 * The keys must be those of the widgets, because `drawOf` looks here by type before it takes a
 * widget's own `draw`. Props that only the Android widget has get fixed values, such as an empty
 * `subtitle`. The modal also passes `names`, since its `primary` is what the dialog calls
 * `confirm`.
 */
export default {
  appbar: skin(mobile.appbar, (pen, { title, left, right }) =>
    drawAs(pen, androidPanels.androidtopbar, { title, variant: 'small', nav: left, actions: right ? [right] : [] }),
  ),
  card: skin(groups.card, (pen, { image, src, title, body, action }) => {
    // The room depends on the height and on whether there is an image. Without enough of it the
    // action is handed on as an empty string.
    const shown = hasRoomForAction(pen.h, image) ? action : '';
    drawAs(pen, androidPanels.androidcard, { variant: 'filled', image, src, title, subtitle: '', body, action: shown });
  }),
  chip: skin(controls.chip, (pen, { text, selected, close }) =>
    drawAs(pen, androidControls.androidchip, { text, selected, variant: close ? 'input' : 'filter' }),
  ),
  dropdown: skin(choices.dropdown, (pen, { label, value, labelPos }, theme) => {
    // The text field draws no arrow of its own here, so one is laid over it afterwards. It is 20
    // wide and ends 16 from the right edge.
    const middle = field(pen, { label, value, placeholder: '', icon: '', labelPos }, theme);
    pen.icon('chevron-down', pen.w - 36, middle - 10, 20, { color: theme.muted });
  }),
  input: skin(controls.input, (pen, values, theme) => void field(pen, values, theme)),
  list: skin(groups.list, (pen, { items, icons, chevrons, avatars, leading }) =>
    drawAs(pen, androidPanels.androidlist, { items, icons, chevrons, dividers: false, leading: avatars ? leading : 'none' }),
  ),
  modal: skin(messages.modal, (pen, { title, body, primary, secondary }) =>
    drawAs(
      pen,
      androidPanels.androiddialog,
      { title, body, confirm: primary, dismiss: secondary, icon: '' },
      { names: { confirm: 'primary', dismiss: 'secondary' } },
    ),
  ),
  search: skin(controls.search, (pen, { placeholder }) =>
    drawAs(pen, androidControls.androidsearch, { placeholder, leading: 'search', avatar: false }),
  ),
  segmented: skin(controls.segmented, (pen, { items, active }) => drawAs(pen, androidControls.androidsegmented, { items, active })),
  sheet: skin(mobile.sheet, (pen, { title, items }) => drawAs(pen, androidPanels.androidsheet, { title, items, icons: [] })),
  tabbar: skin(mobile.tabbar, (pen, props, { fill }) => {
    // Centres a cell of 54 in the bar but keeps at least 4 above it. A bar of 80 gives 13, while
    // one of 56 would give 1 and so gets 4.
    const top = Math.max(4, (pen.h - 54) / 2);
    pen.rect(0, 0, pen.w, pen.h, { r: 0, fill, stroke: 'none' });
    drawTabCells(pen, props, (cell) => drawDestination(pen, cell, top, top + 44));
  }),
  toggle: skin(controls.toggle, (pen, { text, on }) => drawAs(pen, androidControls.androidswitch, { text, on })),
};

/**
 * What dropdown and input have in common. The dropdown passes an empty `placeholder` and `icon`.
 */
interface Field {
  readonly label: string;
  readonly value: string;
  readonly placeholder: string;
  readonly icon: string;
  readonly labelPos: LabelPosition;
}

/** Answers where its middle lies. */
function field(pen: WidgetPen, { label, labelPos, ...shown }: Field, { textScale = 1 }: WireframeTheme): number {
  // The label is left out of `shown`, because each case below decides whether the text field gets
  // it.
  const look = { ...shown, variant: 'outlined' } as const;
  const names = { label: 'label', value: 'value', placeholder: 'placeholder' };
  // Only a label that has words and belongs on top is drawn apart from the box. With `none` it is
  // dropped, and otherwise the text field itself shows it.
  const hasLabelAbove = labelPos === 'top' && label !== '';
  // The height grows with the text but never beyond the widget: a scale of 1.25 gives 70, and a
  // widget of 60 cuts that to 60.
  const h = Math.min(Math.round(56 * textScale), pen.h);
  // The box stands at the foot of the widget. With a height of 80 and a scale of 1 it begins at 24
  // and its middle is 52, or 55 when the label lies on its edge.
  let box = { x: 0, y: pen.h - h, w: pen.w, h };
  if (hasLabelAbove)
    fieldLabel(pen, { label, labelPos }, (y, h) => {
      // `fieldLabel` says what room is left beside its label, and this replaces the box above, so
      // that the answer at the end fits what was drawn.
      box = { x: 0, y, w: pen.w, h };
      drawAs(pen, androidControls.androidtextfield, { ...look, label: '' }, { box, names });
    });
  else drawAs(pen, androidControls.androidtextfield, { ...look, label: labelPos === 'none' ? '' : label }, { box, names });
  // A label that lies on its edge takes some of the box.
  return box.y + box.h / 2 + (hasLabelAbove || !label || labelPos === 'none' ? 0 : 3);
}
