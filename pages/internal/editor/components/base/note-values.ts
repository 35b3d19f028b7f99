import { noteColours } from '#contract/note-colours.ts';

/** The first values of a note that is placed by hand or pasted: as large as those of the templates, in a colour of its toolbar. */
export const noteValues = (color: string = noteColours.yellow): object => ({
  fontSize: 16,
  textPadding: 12,
  fillColors: [color, color],
  esize: { width: 150, height: 150 },
});
