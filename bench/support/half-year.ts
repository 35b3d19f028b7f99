const thoughts = [
  'Ask the pilot team again',
  'Why do they leave at the second step?',
  'Price is fine, but nobody sees what is in it',
  'Ship it in May',
];

const others = [
  ['QZ_Rectangle2', 'Step', 160, 80],
  ['QZ_Text', 'What we heard in March', 240, 40],
  ['QZ_Button', 'Next', 120, 40],
  ['QZ_Ellipse', 'Start', 120, 80],
] as const;

/** The saved form of a board as a team has it after half a year: of so many things, a good half are notes, in rows of fifty. */
export function halfYearBoard(count: number): string {
  const things = Array.from({ length: count }, (_, index) => {
    const [x, y] = [(index % 50) * 260, Math.floor(index / 50) * 230];
    const isNote = index % 15 < 8;
    const [kind, words, w, h] = isNote ? (['QZ_Note2', thoughts[index % 4], 180, 180] as const) : (others[index % 4] ?? others[0]);
    const text = `<property name="text" type="String">${words} ${index}</property>`;
    return `<component type="${kind}" eid="t${index}" cid="t${index}" x="${x}" y="${y}" w="${w}" h="${h}"><settings>${text}</settings></component>`;
  });
  return `<component type="Page" w="0" h="0"><settings></settings><children>${things.join('')}</children></component>`;
}
