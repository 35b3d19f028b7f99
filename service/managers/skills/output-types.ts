import { type MadeName, madeNames, outputOf, thingOf } from '#contract/ai/things.ts';
import type { OutputType } from '#contract/skills.ts';
import { writers } from '../../ai/writers.ts';

/** Several things that are one output have a label in common. */
const labels: Readonly<Record<string, string>> = { chart: 'Chart' };

/** Frames and sections have their content from the writer of what is drawn in them. */
const frames: Readonly<Record<string, readonly string[]>> = {
  board: ['QZ_WhiteboardFrame_ID'],
  mood: ['QZ_MoodFrame_ID'],
  design: ['QZ_DesignFrame_ID'],
  screen: ['QZ_WireframeLite_ID'],
  ...Object.fromEntries(['flow', 'sequence', 'database', 'cloud'].map((kind) => [kind, ['QZ_DiagramFrame']])),
};

/** What a thing is asked for by: classes of components, and an `aitype`. */
const askedNames = (name: MadeName): readonly string[] => {
  const { comp, onBoard, aitype } = thingOf(name);
  return [comp, onBoard, aitype].filter((asked) => asked !== undefined);
};

/** What a writer of the service makes. What no model writes as a text, such as a picture, has none and is known by its own name. */
const madeBy = (kind: string): MadeName | undefined =>
  madeNames.find((name) => name === kind || askedNames(name).some((asked) => writers.get(kind)?.asked.includes(asked)));

/** What content of this kind takes of a brand kit. */
export function brandPartsOf(kind: string): OutputType['brandUse'] {
  const made = madeBy(kind);
  return (made && thingOf(made).brandUse) ?? [];
}

/** Whether the model itself names colours for it. */
export const saysColors = (kind: string): boolean => ['design', 'mood', 'image', 'artifact'].includes(kind);

/** What skills can make, by key: all that the AI writes. */
export function outputTypes(): Record<string, OutputType> {
  const types: Record<string, OutputType> = {};
  for (const name of madeNames) {
    const { label, category, brandUse = [], comp } = thingOf(name);
    const written = [...writers].filter(([, { asked }]) => askedNames(name).some((each) => asked.includes(each)));
    const comps = written.flatMap(([kind, { asked }]) => [...asked.filter((each) => each.startsWith('QZ_')), ...(frames[kind] ?? [])]);
    const key = outputOf(name);
    const all = [...new Set([...(types[key]?.comps ?? []), ...comps, ...(comp ? [comp] : [])])];
    types[key] = { label: labels[key] ?? label, category, brandUse, ...(all[0] && { comp: all[0] }), comps: all };
  }
  return types;
}

/** What is asked of the AI for an output type on a board: a class of components, or an `aitype`. Nothing for one that is unknown. */
export function askedFor(key: string): string | undefined {
  const made = madeNames.find((name) => outputOf(name) === key);
  return made && askedForThing(made);
}

export function askedForThing(name: MadeName): string | undefined {
  const { onBoard, comp, aitype } = thingOf(name);
  return onBoard ?? comp ?? aitype;
}
