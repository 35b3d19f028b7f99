/*
 * Lists the frame kinds as entries of the group "Annotations" and draws their icons. The icons are
 * SVG path strings put together once, when the module loads, and passed to `kind` together with
 * the name, label and further words. `satisfies Family` has the object checked against that type
 * without widening it.
 */
import { type Family, kind } from '../base/family.ts';
import { line, roundedRectPath } from '../base/path-data.ts';

const outline = `${roundedRectPath(19.5, 9.5, 57, 37)}M19.5 20.5h57${roundedRectPath(26.5, 26.5, 14, 14, 1)}${roundedRectPath(45.5, 26.5, 14, 14, 1)}`;

/**
 * The lines in `ways` are fitted to these three boxes by hand, so moving a box means moving its
 * line.
 */
const steps = `${roundedRectPath(35.5, 8.5, 25, 10, 2)}${roundedRectPath(19.5, 33.5, 25, 10, 2)}${roundedRectPath(51.5, 33.5, 25, 10, 2)}`;
/**
 * Starts at x 48, the middle of the upper box (35.5 + 12.5), on its lower edge at y 18.5. The fork
 * ends at x 32 and 64, the middles of the lower boxes, on their upper edges at 33.5.
 */
const ways = 'M48 18.5v7M32 33.5v-8h32v8';

const design = `${roundedRectPath(24.5, 9.5, 47, 37)}M31 39l9-11 7 8 5-5 12 8M31 18.5h18`;
const mood = `${roundedRectPath(19.5, 9.5, 57, 37)}${roundedRectPath(25.5, 15.5, 24, 14, 1)}M56 18h14M56 24h10`;
const swatches = 'M26 34h8v7h-8zM37 34h8v7h-8zM48 34h8v7h-8z';
/**
 * Columns 16 apart and 11 wide leave gaps of 5, and a margin of 7 on both sides of the outline.
 */
const notes = `${roundedRectPath(19.5, 9.5, 57, 37)}${[26.5, 42.5, 58.5].map((x) => roundedRectPath(x, 16.5, 11, 10, 1) + roundedRectPath(x, 30.5, 11, 10, 1)).join('')}`;
const phone = `${roundedRectPath(34.5, 6.5, 27, 43)}M40 14.5h16M40 20.5h10${roundedRectPath(39.5, 25.5, 17, 6, 1)}`;
const fields = 'M40 37h16v6h-16z';

export default {
  order: 22,
  groups: {
    Annotations: [
      { ...kind('QZ_Section', 'Section', 'frame area container slide', outline, line(25, 15, 20)), tags: ['frames'] },
      {
        ...kind('QZ_DesignFrame_ID', 'Design frame', 'AI poster flyer post screen layout', design),
        role: 'Layout by AI',
        isHolder: true,
        tags: ['frames'],
      },
      { ...kind('QZ_MoodFrame_ID', 'Mood board', 'AI colours pictures fonts style moodboard', mood, swatches), tags: ['frames'] },
      { ...kind('QZ_WhiteboardFrame_ID', 'Whiteboard frame', 'AI sticky notes ideas columns', notes), isHolder: true, tags: ['frames'] },
      {
        ...kind('QZ_WireframeLite_ID', 'WireframeLite', 'AI wireframe screen phone app page', phone, fields),
        role: 'One screen by AI',
        isHolder: true,
        tags: ['frames'],
      },
      { ...kind('QZ_DiagramFrame', 'Diagram', 'AI flow chart architecture database messages', steps, ways), tags: ['frames'] },
    ],
  },
} satisfies Family;
