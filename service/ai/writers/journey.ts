import { journey } from '#contract/ai/journey.ts';
import { assetPath } from '#contract/artwork.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import {
  type Cell,
  changes,
  contentOf,
  firstLook,
  type Icon,
  type Journey,
  levelOf,
  newJourney,
  readJourney,
  type Section,
  type Stage,
} from '#contract/powerups/journey.ts';
import { asMarkup, journeyOf } from '#contract/powerups/journey-steps.ts';
import { readPack } from '../../stock/artwork/sources.ts';
import { type Line, writer } from '../writer.ts';

const feelings = ['delighted', 'content', 'unsure', 'frustrated'];

/** A line of a cell, or the heading of its stage. */
type Known = { readonly stage: Stage; readonly section?: Section };

export default writer({
  asked: ['QZ_CustomerJourney_ID'],
  answers: journey,
  reply({ title, headings, stages }) {
    const steps = stages.map(({ name: stage, meets, feels, ...step }) => ({
      ...step,
      stage,
      feels: feelings.indexOf(feels),
      meets: meets.map((label) => ({ label })),
    }));
    return answer({ ...newJourney(), ...firstLook, ...journeyOf(steps, headings), title, stageName: title } as Journey);
  },
  /** An icon for each label that has none. */
  async finish({ generatedtext }) {
    const map: Journey = JSON.parse(String(generatedtext));
    const { entries } = await readPack('default');
    for (const icon of map.sections.flatMap(({ items }) => Object.values(items).flatMap(({ icons = [] }) => icons)))
      if (!icon.iconurl)
        Object.assign(icon, {
          icontype: 'default',
          iconurl: assetPath('icons', 'default', matchArtwork(icon.label, entries)?.n ?? 'point.svg'),
        });
    return answer(map);
  },
  changes: {
    as: 'lines',
    read(present) {
      const { stages, sections, stageName = '' } = readJourney(structuredClone(present));
      const cells = (stage: Stage): Line[] =>
        sections.flatMap((section) =>
          section.type === 'image'
            ? []
            : { text: `${section.name}: ${wordsOf(section, stage.id)}`, of: { stage, section } satisfies Known },
        );
      return {
        title: stageName,
        lines: stages.flatMap((stage) => [{ text: `# ${stage.stage ?? ''}`, of: { stage } satisfies Known }, ...cells(stage)]),
      };
    },
    write({ title, lines }, present) {
      const map = readJourney(structuredClone(present));
      const { stages } = map;
      map.stages = [];
      if (title) map.stageName = title;
      for (const { text, of } of lines) {
        const known = of as Known | undefined;
        const heading = /^#\s*(.*)$/.exec(text)?.[1];
        if (heading !== undefined || (known && !known.section)) {
          const before = stages.find(({ id }) => id === known?.stage.id);
          if (before) map.stages.push(before);
          const stageId = before?.id ?? changes.addstage(map);
          changes.updatestage(map, { stageId, stage: { stage: heading ?? text } });
          continue;
        }
        const stageId = map.stages.at(-1)?.id;
        const [, name = '', words = text] = /^([^:]+):\s*(.*)$/.exec(text) ?? [];
        const section = map.sections.find(({ id }) => id === known?.section?.id) ?? map.sections.find((each) => each.name === name.trim());
        if (stageId && section && `${section.name}: ${wordsOf(section, stageId)}` !== text) writeWords(map, section, stageId, words.trim());
      }
      return answer(map);
    },
  },
});

const answer = (map: Journey) => ({ generatedtext: JSON.stringify(map) });

const between = ' / ';

/** What a cell says, in one line. */
function wordsOf(section: Section, stageId: string): string {
  const cell: Partial<Cell> | undefined = section.items[stageId];
  if (section.type === 'graph') return labelsOf(section)[levelOf(section, cell as Cell)] ?? '';
  if (section.type === 'icon') return (cell?.icons ?? []).map(({ label }) => label).join(between);
  const text = contentOf(cell)
    .replaceAll(/<\/(?:p|li|h\d)>|<br\s*\/?>/g, between)
    .replaceAll(/<[^<>]*>/g, '');
  const plain = text.replaceAll('&lt;', '<').replaceAll('&gt;', '>').replaceAll('&nbsp;', ' ').replaceAll('&amp;', '&');
  return plain
    .replaceAll(/\s+/g, ' ')
    .replace(/(?<! \/)(?: \/)+ ?$/, '')
    .trim();
}

const labelsOf = ({ graphs = [] }: Section) => graphs.map(({ label }, index) => label || feelings[index] || String(index + 1));

function writeWords(map: Journey, section: Section, stageId: string, words: string): void {
  const sectionId = section.id;
  const parts = words.split(between.trim()).map((part) => part.trim());
  if (section.type === 'graph') {
    const num = labelsOf(section).findIndex((label) => label.toLowerCase() === words.toLowerCase());
    if (num >= 0) changes.setcell(map, { sectionId, stageId, cell: { num } });
  } else if (section.type === 'icon') {
    const known = section.items[stageId]?.icons ?? [];
    const icons = parts
      .filter(Boolean)
      .map((label): Icon => known.find((icon) => icon.label === label) ?? { id: crypto.randomUUID(), iconurl: '', icontype: '', label });
    changes.setcell(map, { sectionId, stageId, cell: { icons } });
  } else changes.setcell(map, { sectionId, stageId, cell: { content: encodeURIComponent(asMarkup(parts.join('\n'))) } });
}
