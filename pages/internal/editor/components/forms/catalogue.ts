/*
 * Lists the form controls and indicators as catalogue entries, each with a class name, a title,
 * search words and a small picture made of path data. The pictures share one coordinate space with
 * its middle near (48, 28), and pieces are joined as plain strings, which works because each piece
 * starts with a move of its own. Older kinds such as `QZ_CheckBox` and `QZ_Dropdown` have no entry
 * here, while their successors do.
 */
import { type Family, kind } from '../base/family.ts';
import { circlePath, line, roundedRectPath } from '../base/path-data.ts';

/**
 * `x` is the top point of the star, and the rest is relative to it. The star reaches 7 to either
 * side, so the steps of 16 used for the rating leave 2 between neighbours.
 */
const star = (x: number) => `M${x} 21l2.1 4.5l4.9 .6l-3.6 3.4l.9 4.9l-4.3 -2.4l-4.3 2.4l.9 -4.9l-3.6 -3.4l4.9 -.6z`;
/**
 * The outline shared by text input, dropdown and date input, 65 wide around x = 48. Moving it
 * means moving the marks drawn in all three.
 */
const field = roundedRectPath(15.5, 18.5, 65, 19);
/**
 * Three rows of five dots, from x = 34 to 62 and y = 27 to 41, which keeps them below the
 * calendar's header that ends at 18.5.
 */
const days = [0, 1, 2].flatMap((week) => [0, 1, 2, 3, 4].map((day) => circlePath(34 + 7 * day, 27 + 7 * week, 1.2))).join('');

/**
 * The pictures show controls in use, so their parts must fit: the slider's filled part ends at 48,
 * its knob spans 48.5 to 59.5 and the rest of the line starts at 60. In the calendar's entry
 * `draws` comes after the spread, so it wins over a value of that name from `kind`.
 */
export default {
  order: 30,
  groups: {
    'Form controls': [
      kind('QZ_Button2', 'Button', 'submit action cta', '', `${roundedRectPath(22, 18, 52, 20)}M36 27v2h24v-2z`),
      kind('QZ_TextInput2', 'Text input', 'field textbox text field email password login', field, line(22, 28, 24)),
      kind(
        'QZ_TextArea2',
        'Text area',
        'multiline message field',
        `${roundedRectPath(15.5, 9.5, 65, 37)}M72 43l5 -5`,
        line(22, 18, 46) + line(22, 24, 36) + line(22, 30, 22),
      ),
      kind('QZ_Dropdown2', 'Dropdown', 'drop-down select combo box list', `${field}M68 26.5l3 3l3 -3`, line(22, 28, 28)),
      kind('QZ_CheckBox2', 'Check box', 'checkbox tick', `${roundedRectPath(23.5, 21.5, 13, 13)}M27 28l2.5 2.5l4 -5`, line(43, 28, 30)),
      kind('QZ_RadioButton2', 'Radio box', 'option radio button', circlePath(30, 28, 6.5), circlePath(30, 28, 3) + line(43, 28, 30)),
      kind(
        'QZ_CheckboxGroup2',
        'Checkbox group',
        'check boxes list',
        `${roundedRectPath(24.5, 13.5, 11, 11)}${roundedRectPath(24.5, 31.5, 11, 11)}M27.5 19l2 2l3.5 -4`,
        line(42, 19, 30) + line(42, 37, 22),
      ),
      kind(
        'QZ_RadioGroup',
        'Radio group',
        'radio buttons options',
        circlePath(30, 19, 5.5) + circlePath(30, 37, 5.5),
        circlePath(30, 19, 2.5) + line(42, 19, 30) + line(42, 37, 22),
      ),
      kind('QZ_ToggleButton', 'Toggle button', 'switch on off', roundedRectPath(31.5, 19.5, 33, 17, 8.5), circlePath(56, 28, 6)),
      kind(
        'QZ_HorizontalSlider2',
        'Slider',
        'range horizontal volume',
        `M60 28h20${circlePath(54, 28, 5.5)}`,
        roundedRectPath(16, 26.5, 32, 3, 1.5),
      ),
      kind(
        'QZ_SearchBox_html',
        'Search box',
        'find field',
        `${roundedRectPath(15.5, 18.5, 65, 19, 9.5)}${circlePath(26, 27, 3.5)}M28.5 29.5l3 3`,
        line(36, 28, 24),
      ),
      kind(
        'QZ_Spinner3',
        'Spinner',
        'stepper number quantity counter',
        `${roundedRectPath(19.5, 18.5, 57, 19)}M26 28h6M64 28h6M67 25v6`,
        line(43, 28, 10),
      ),
      kind(
        'QZ_DateInput',
        'Date input',
        'date field picker',
        `${field}${roundedRectPath(65.5, 23.5, 9, 9, 1.5)}M65.5 26.5h9`,
        line(22, 28, 30),
      ),
      {
        ...kind(
          'QZ_Calendar',
          'Calendar',
          'month date picker',
          roundedRectPath(26.5, 8.5, 43, 40),
          `M29.5 8.5h37a3 3 0 0 1 3 3v7h-43v-7a3 3 0 0 1 3 -3z${days}`,
        ),
        draws: 'QZ_Calendar_ID',
      },
      kind(
        'QZ_ColorPicker2',
        'Colour picker',
        'color swatch hex',
        roundedRectPath(21.5, 18.5, 53, 19),
        roundedRectPath(25, 22, 12, 12, 2) + line(42, 28, 24),
      ),
      kind(
        'QZ_Captcha',
        'Captcha',
        'robot verification',
        `${roundedRectPath(17.5, 14.5, 61, 27)}M29 34l5 -12l3 12M44 22l7 12M52 22l-9 12M59 23h8l-8 11h8M23 30c14 -10 28 8 50 -4`,
      ),
    ],
    Indicators: [
      kind(
        'QZ_ProgressBar2',
        'Progress bar',
        'loading percent meter',
        roundedRectPath(15.5, 23.5, 65, 9, 4.5),
        roundedRectPath(15.5, 23.5, 40, 9, 4.5),
      ),
      kind('QZ_Rating', 'Rating', 'stars review', [16, 32, 48, 64, 80].map(star).join(''), [16, 32, 48].map(star).join('')),
      kind('QZ_VScrollBar2', 'Scroll bar', 'scrollbar vertical', roundedRectPath(42.5, 6.5, 11, 43, 5.5), roundedRectPath(45, 12, 6, 17)),
    ],
  },
} satisfies Family;
