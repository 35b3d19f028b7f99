/*
 * Lists the navigation bars, lists and containers as plain data, each with a kind name, a title,
 * extra words and two strings of path data for its picture. The pictures are put together from
 * small path helpers and handwritten commands. The pieces are joined as plain text, so each has to
 * begin with a move of its own.
 */
import { type Family, kind } from '../base/family.ts';
import { circlePath, line, roundedRectPath } from '../base/path-data.ts';

/**
 * The outline of a whole bar, shared by the menu bar and the button bar. The upright strokes in
 * the button bar's picture start at y 19.5 and run 17 down, the same figures as here, so they have
 * to follow if this band is moved or resized.
 */
const band = roundedRectPath(12.5, 19.5, 71, 17);
/**
 * The outline shared by the list and the first accordion. The accordion's cross lines start at x
 * 26.5 and run 43, from edge to edge of this sheet, and have to change with it.
 */
const sheet = roundedRectPath(26.5, 8.5, 43, 39);
/** Labels side by side. */
const labels = (width: number, ...places: number[]) => places.map((x) => line(x, 28, width)).join('');

export default {
  order: 35,
  groups: {
    Navigation: [
      kind(
        'QZ_NavBar_html',
        'Navigation bar',
        'navbar header menu links',
        'M12 39.5h72',
        roundedRectPath(12, 21, 24, 14) + labels(17, 43, 67),
      ),
      kind('QZ_MenuBar_html', 'Menu bar', 'menus toolbar', band, labels(11, 19, 35, 51)),
      kind(
        'QZ_TabBar_html',
        'Tab bar',
        'tabs',
        'M14.5 36.5v-14q0-3 3-3h17q3 0 3 3v14h46M40.5 36.5v-14q0-3 3-3h17q3 0 3 3v14',
        labels(12, 20, 46),
      ),
      kind('QZ_WedgeBar', 'Wedge bar', 'tabs slanted', 'M12.5 36.5l5-17h20l5 17h41M42.5 36.5l5-17h20l5 17', labels(12, 21.5, 51.5)),
      kind('QZ_ButtonBar_html', 'Button bar', 'segmented control group', `${band}M36.5 19.5v17M59.5 19.5v17`, labels(11, 19, 42.5, 66)),
      kind(
        'QZ_IconBar_html',
        'Icon bar',
        'bottom navigation tabs dock',
        roundedRectPath(12.5, 14.5, 71, 27) + circlePath(48, 25, 3.5) + circlePath(69, 25, 3.5),
        circlePath(27, 25, 4) + line(21, 34, 12) + line(42, 34, 12) + line(63, 34, 12),
      ),
      kind(
        'QZ_IconButton_html',
        'Icon button',
        'action tile',
        roundedRectPath(31.5, 11.5, 33, 33, 6) + circlePath(48, 24, 5.5),
        line(40, 36, 16),
      ),
      kind('QZ_LinkBar', 'Link bar', 'links footer', 'M35.5 23v10M60.5 23v10', labels(15, 15, 40.5, 66)),
      kind(
        'QZ_Breadcrumb',
        'Breadcrumb',
        'breadcrumbs trail path',
        'M33.5 24.5l3.5 3.5l-3.5 3.5M59.5 24.5l3.5 3.5l-3.5 3.5',
        labels(15, 14, 41, 67),
      ),
      kind(
        'QZ_StepNav',
        'Steps',
        'step navigation wizard progress stepper',
        `${circlePath(21, 28, 5.5)}${circlePath(75, 28, 5.5)}M30 28h9M57 28h9`,
        circlePath(48, 28, 6),
      ),
      kind(
        'QZ_SlideshowNav',
        'Slideshow dots',
        'navigation carousel pagination pager',
        [42, 54, 66].map((x) => circlePath(x, 28, 3)).join(''),
        circlePath(30, 28, 3.5),
      ),
    ],
    'Lists and containers': [
      kind('QZ_List_html', 'List', 'items rows menu sidebar', sheet, line(33, 18, 30) + line(33, 28, 22) + line(33, 38, 26)),
      kind(
        'QZ_Tree_html',
        'Tree',
        'folders hierarchy nodes outline',
        'M26 12.5l3 3l3-3M34 22.5l3 3l3-3',
        line(37, 14, 26) + line(45, 24, 24) + line(53, 33, 18) + line(37, 43, 22),
      ),
      kind(
        'QZ_Accordion',
        'Accordion',
        'collapse expand sections faq',
        `${sheet}M26.5 19.5h43M26.5 36.5h43M60 15.5l2.5-2.5l2.5 2.5M60 40.5l2.5 2.5l2.5-2.5`,
        line(32, 14, 18) + line(32, 42, 18),
      ),
      kind(
        'QZ_Accordion2',
        'Accordion cards',
        'collapse expand sections faq',
        `${roundedRectPath(26.5, 8.5, 43, 24)}${roundedRectPath(26.5, 36.5, 43, 11)}M60 15h5M60 42h5M62.5 39.5v5`,
        line(32, 15, 18) + line(32, 42, 18),
      ),
    ],
  },
} satisfies Family;
