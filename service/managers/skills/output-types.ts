import { classesOf, type MadeName, madeNames, outputOf, thingOf } from '#contract/ai/things.ts';
import type { OutputType } from '#contract/skills.ts';

/** Several things that are one output have a label in common. */
const labels: Readonly<Record<string, string>> = { chart: 'Chart' };

/** What content for such a component, or of such an `aitype`, takes of a brand kit. */
export function brandPartsOf(asked: string): OutputType['brandUse'] {
  const isAsked = (name: MadeName) => {
    const { aitype, frame } = thingOf(name);
    return [name, aitype, frame?.aitype, ...classesOf(name)].includes(asked);
  };
  const made = madeNames.find(isAsked);
  return (made && thingOf(made).brandUse) ?? [];
}

/** What skills can make, by key: all that the AI writes. */
export function outputTypes(): Record<string, OutputType> {
  const types: Record<string, OutputType> = {};
  for (const name of madeNames) {
    const { label, category, brandUse = [] } = thingOf(name);
    const key = outputOf(name);
    const comps = [...new Set([...(types[key]?.comps ?? []), ...classesOf(name)])];
    types[key] = { label: labels[key] ?? label, category, brandUse, ...(comps[0] && { comp: comps[0] }), comps };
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
