import { assetPath } from '../artwork.ts';
import { type Journey, type JourneyIcon, type JourneySection, journeyChanges } from './journey.ts';

/** What happens in one stage. */
export interface JourneyStep {
  readonly stage: string;
  readonly does: string;
  /** What the customer meets, each with the file of an icon in the default pack, where that is known. */
  readonly meets: readonly { readonly label: string; readonly icon?: string }[];
  /** The feeling from 0, delighted, to 3, frustrated. */
  readonly feels: number;
  readonly hinders: string;
  readonly idea: string;
}

const names = {
  does: 'What they do',
  meets: 'What they meet',
  feels: 'How it feels',
  hinders: 'What gets in the way',
  idea: 'What we could do',
};

/** The faces from the best to the worst. */
const faces = { 'mood-happy': 'Delighted', 'mood-smile': 'Content', 'mood-neutral': 'Unsure', 'mood-sad': 'Frustrated' };

const iconAt = (name: string) => ({ iconurl: assetPath('icons', 'default', `${name}.svg`), icontype: 'default' });

/** What a graph begins with. */
export const firstLevels = (): JourneyIcon[] =>
  Object.entries(faces).map(([name, label]) => ({ id: crypto.randomUUID(), ...iconAt(name), label }));

export const firstGraph = { graphline: 'curve', graphtype: 'solid', graphcolor: '#3F7CAC', graphsize: 'medium' } as const;

/** A map with a section for each kind of answer. Icons without a file have an empty address. */
export function journeyOf(steps: readonly JourneyStep[]): Journey {
  const journey: Journey = { stages: [], sections: [] };
  const stageIds = steps.map(({ stage }) => {
    const stageId = journeyChanges.addstage(journey);
    journeyChanges.updatestage(journey, { stageId, stage: { stage } });
    return stageId;
  });
  const add = (
    section: Omit<JourneySection, 'id' | 'items'>,
    write: (step: JourneyStep, place: { sectionId: string; stageId: string }) => void,
  ) => {
    const sectionId = journeyChanges.addsection(journey, { section });
    for (const [index, step] of steps.entries()) write(step, { sectionId, stageId: stageIds[index] ?? '' });
  };
  const addText = (key: 'does' | 'hinders' | 'idea', color: string) =>
    add({ name: names[key], type: 'text', color }, (step, place) =>
      journeyChanges.setcell(journey, { ...place, cell: { content: encodeURIComponent(asMarkup(step[key])) } }),
    );

  addText('does', '#DEEDEC');
  add({ name: names.meets, type: 'icon', color: '#E6E9F5', subtype: 'bottom' }, ({ meets }, place) => {
    for (const { label, icon } of meets)
      journeyChanges.addicon(journey, { ...place, icon: { ...(icon ? iconAt(icon) : { iconurl: '', icontype: '' }), label } });
    journeyChanges.setcell(journey, { ...place, cell: { size: 'small', color: '#44527A' } });
  });
  add({ name: names.feels, type: 'graph', color: '#F3F4F4', graphs: firstLevels(), ...firstGraph }, ({ feels: num }, place) =>
    journeyChanges.setcell(journey, { ...place, cell: { num } }),
  );
  addText('hinders', '#F8E4DF');
  addText('idea', '#F7EFD2');
  return journey;
}

/** Turns each line of a text into a paragraph of markup. */
export const asMarkup = (text: string): string =>
  text
    .split('\n')
    .map((line) => `<p>${line.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</p>`)
    .join('');
