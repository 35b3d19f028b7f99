/*
 * Lists the three containers for the editor, each with its name, search words and icon paths.
 */
import { type Family, kind } from '../base/family.ts';
import { line, roundedRectPath } from '../base/path-data.ts';

/**
 * The outline is shared by the icons of the panel and the title box, which differ in what lies
 * inside.
 */
const sheet = roundedRectPath(21.5, 9.5, 53, 37);

export default {
  order: 36,
  groups: {
    'Lists and containers': [
      kind('QZ_Panel', 'Panel', 'card header container popup modal', `${sheet}M21.5 21.5h53`, line(27, 16, 20)),
      kind(
        'QZ_GroupBox',
        'Group box',
        'fieldset legend container',
        'M28 13.5h-3.5q-3 0-3 3v27q0 3 3 3h47q3 0 3-3v-27q0-3-3-3h-19.5',
        line(31, 13.5, 18),
      ),
      kind('QZ_TitleBox', 'Title box', 'card container', sheet, roundedRectPath(27, 15, 24, 3, 1.5)),
    ],
  },
} satisfies Family;
