/** The colours of notes, by the names that people and models have for them. */
export const noteColours = {
  yellow: '#FFF8C4',
  orange: '#FFE6C7',
  red: '#FFD6D6',
  violet: '#F3D9FF',
  blue: '#D6E4FF',
  turquoise: '#C9F0F7',
  green: '#DEF7C4',
  grey: '#ECEFF4',
} as const;
export type NoteColour = keyof typeof noteColours;
export const noteColourNames = Object.keys(noteColours) as [NoteColour, ...NoteColour[]];
