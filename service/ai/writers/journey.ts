import { z } from 'zod';
import { name } from '#contract/ai/limits.ts';
import { assetPath } from '#contract/artwork.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import {
  cellMarkup,
  firstLook,
  type Journey,
  type JourneyCell,
  type JourneyIcon,
  type JourneySection,
  type JourneyStage,
  journeyChanges,
  levelOf,
  newJourney,
  newSectionColor,
  readJourney,
} from '#contract/powerups/journey.ts';
import { asMarkup, firstGraph, firstLevels } from '#contract/powerups/journey-steps.ts';
import { readPack } from '../../stock/artwork/sources.ts';
import { WrongForm } from '../lines/lines.ts';
import { cellsIn, colourPart, hearParts, type LinePart, marked, tellParts, textPart, unmarked } from '../lines/parts.ts';
import { textOfMarkup } from '../lines/text-lines.ts';
import { type ContentLine, writer } from '../writer.ts';

/** What a line stands for, by ids: a stage, what meets it in a row, or a row. */
interface Known {
  readonly stage?: string;
  readonly section?: string;
}

/**
 * An icon with the one `before` whose word it replaces. It keeps that picture if there is none for the new word, as in another language.
 */
type Renamed = JourneyIcon & { before?: JourneyIcon | undefined };

/** The rows stand behind all stages, and belong to none. */
const rowMark = 'Row: ';
const stageMark = '# ';

/** What each kind of row begins with. */
const kinds = {
  text: { type: 'text' },
  icons: { type: 'icon', subtype: 'bottom' },
  feelings: { type: 'graph', ...firstGraph },
} as const;
const feelings = ['delighted', 'content', 'unsure', 'frustrated'] as const;

/** A customer journey as a model writes it: a table of stages, and of what each row says of them. */
const journey = z
  .object({
    title: z.string(),
    stages: z.array(name).min(1),
    rows: z
      .array(
        z.object({
          name,
          kind: z.enum(Object.keys(kinds) as [keyof typeof kinds]),
          cells: z.array(z.array(z.string())).describe('a list for each stage'),
        }),
      )
      .min(1),
  })
  .superRefine(({ stages, rows }, { addIssue }) => {
    for (const { name, kind, cells } of rows) {
      if (cells.length !== stages.length) addIssue({ code: 'custom', message: `The row “${name}” needs one cell for each stage.` });
      const stranger = kind === 'feelings' && cells.flat().find((each) => !feelings.some((known) => known === each));
      if (stranger) addIssue({ code: 'custom', message: `“${stranger}” is none of the feelings: ${feelings.join(', ')}.` });
    }
  });

const rowColors = ['#DEEDEC', '#E6E9F5', '#F3F4F4', '#F8E4DF', '#F7EFD2'];

function addRow(map: Journey, name: string, kind: keyof typeof kinds, color: string): string {
  return journeyChanges.addsection(map, {
    section: { name, color, ...kinds[kind], ...(kind === 'feelings' && { graphs: firstLevels() }) },
  });
}

export default writer({
  asked: ['QZ_CustomerJourney_ID'],
  answers: journey,
  reply({ title, stages, rows }) {
    const map: Journey = { ...newJourney(), ...firstLook, stageName: title };
    Object.assign(map, { title });
    const stageIds = stages.map((stage) => Object.assign(newStage(map), { stage }).id);
    for (const [index, { name, kind, cells }] of rows.entries()) {
      const sectionId = addRow(map, name, kind, rowColors[index % rowColors.length] ?? newSectionColor);
      const section = map.sections.at(-1) as JourneySection;
      for (const [column, cell] of cells.entries()) writeCell(map, section, stageIds[column] ?? '', cell);
      if (kind === 'icons')
        for (const stageId of stageIds) journeyChanges.setcell(map, { sectionId, stageId, cell: { size: 'small', color: '#44527A' } });
    }
    return answer(map);
  },
  /** An icon for each label that has none. */
  async finish({ generatedtext }) {
    const map: Journey = JSON.parse(String(generatedtext));
    const { entries } = await readPack('default');
    for (const icon of map.sections.flatMap(({ items }) => Object.values(items).flatMap(({ icons = [] }): Renamed[] => icons))) {
      const { before } = icon;
      delete icon.before;
      if (icon.iconurl) continue;
      const name = matchArtwork(icon.label, entries)?.n;
      if (before && !name) Object.assign(icon, { ...before, label: icon.label });
      else Object.assign(icon, { icontype: 'default', iconurl: assetPath('icons', 'default', name ?? 'point.svg') });
    }
    return answer(map);
  },
  changes: {
    as: 'lines',
    read(present) {
      const map = readJourney(structuredClone(present));
      const stages = map.stages.flatMap((stage): ContentLine[] => [
        { text: stageMark + tellParts(stage, stageParts), of: { stage: stage.id } satisfies Known },
        ...map.sections.flatMap((section) =>
          section.type === 'image'
            ? []
            : { text: cellLine(section, stage.id), of: { stage: stage.id, section: section.id } satisfies Known },
        ),
      ]);
      const rows = map.sections.map(
        (section): ContentLine => ({ text: rowMark + tellParts(section, rowParts), level: 0, of: { section: section.id } satisfies Known }),
      );
      return { title: map.stageName ?? '', lines: [...stages, ...rows] };
    },
    hint: () =>
      'Each stage has a line for each row, "Name of the row: what it says", where "|" stands between icons. A new row is a line of its own at the end, "Row: Costs", and "Row: Channels | icons" or "| feelings" for one that is no text; what it says goes to the stages. Behind a stage and a row can stand "colour: #…".',
    write({ title, lines }, present) {
      const map = readJourney(structuredClone(present));
      const before = readJourney(structuredClone(present));
      if (title) map.stageName = title;
      const isRow = ({ text, of }: ContentLine) => (of ? !(of as Known).stage : text.startsWith(rowMark));
      writeRows(map, lines.filter(isRow));
      map.stages = [];
      /** What is still said of each stage, by the ids of the rows. */
      const said = new Map<string, Set<string>>();
      for (const { text, of } of lines.filter((line) => !isRow(line))) {
        const { stage: stageId, section: sectionId } = (of as Known | undefined) ?? {};
        if (of ? !sectionId : text.startsWith(stageMark)) {
          const stage = before.stages.find(({ id }) => id === stageId) ?? newStage(map);
          hearParts(stage, text.replace(stageMark, ''), stageParts);
          if (!map.stages.includes(stage)) map.stages.push(stage);
          said.set(stage.id, new Set());
          continue;
        }
        const current = map.stages.at(-1)?.id;
        if (!current) throw new WrongForm(`“${text}” stands above the first stage.`);
        const old = before.sections.find(({ id }) => id === sectionId);
        const isNamed = (section: JourneySection | undefined) => section && text.startsWith(`${marked(section.name)}:`);
        const own = map.sections.find((each) => (old ? each.id === old.id : isNamed(each)));
        // The row of this cell is gone.
        if (old && !own) continue;
        const name = [own, old].find(isNamed)?.name;
        if (!own || name === undefined) throw new WrongForm(`“${text}” does not begin with the name of its row.`);
        said.get(current)?.add(own.id);
        const isSame = old && stageId === current && text === cellLine(old, current);
        if (!isSame) writeCell(map, own, current, cellsOf(own, text.slice(marked(name).length + 1).trim()));
      }
      // What somebody wants to have gone leaves its cell empty.
      for (const [stageId, rows] of said)
        for (const section of map.sections)
          if (!rows.has(section.id) && section.type !== 'image' && section.type !== 'graph' && wordsOf(section, stageId))
            writeCell(map, section, stageId, []);
      return answer(map);
    },
  },
});

const stageParts: readonly LinePart<JourneyStage>[] = [textPart('stage'), colourPart('color', 'colour', null)];
const rowParts: readonly LinePart<JourneySection>[] = [textPart('name'), colourPart('color', 'colour', null)];

function newStage(map: Journey): JourneyStage {
  journeyChanges.addstage(map);
  return map.stages.at(-1) as JourneyStage;
}

/** Rows keep all that they hold, in the order of their lines. */
function writeRows(map: Journey, lines: readonly ContentLine[]): void {
  const before = [...map.sections];
  map.sections = [];
  for (const { text, of } of lines) {
    const said = text.replace(rowMark, '');
    const known = before.find(({ id }) => id === (of as Known | undefined)?.section);
    if (known) map.sections.push(known);
    const [, words = said, kind = 'text'] = /^(.*?)(?<!\s)\s*\|\s*(text|icons|feelings)\b/.exec(said) ?? [];
    if (!known) addRow(map, '', kind as keyof typeof kinds, rowColors[map.sections.length % rowColors.length] ?? newSectionColor);
    hearParts(map.sections.at(-1) as JourneySection, known ? said : words, rowParts);
  }
}

const answer = (map: Journey) => ({ generatedtext: JSON.stringify(map) });

const cellLine = (section: JourneySection, stageId: string) => `${marked(section.name)}: ${wordsOf(section, stageId)}`.trim();

/** What a cell says, in one line. */
function wordsOf(section: JourneySection, stageId: string): string {
  const cell = section.items[stageId];
  if (section.type === 'graph') return marked(labelsOf(section)[levelOf(section, cell)]);
  if (section.type === 'icon') return (cell?.icons ?? []).map(({ label }) => marked(label)).join(' | ');
  return marked(textOfMarkup(cellMarkup(cell)));
}

const cellsOf = ({ type }: JourneySection, words: string): string[] =>
  (type === 'icon' ? cellsIn(words) : [words]).map(unmarked).filter(Boolean);

const labelsOf = ({ graphs = [] }: JourneySection) => graphs.map(({ label }, index) => label || feelings[index] || String(index + 1));

const writeCell = (map: Journey, section: JourneySection, stageId: string, said: readonly string[]): void =>
  journeyChanges.setcell(map, { sectionId: section.id, stageId, cell: cellFor(section, stageId, said) });

function cellFor(section: JourneySection, stageId: string, said: readonly string[]): Partial<JourneyCell> {
  if (section.type === 'graph') {
    const labels = labelsOf(section);
    const num = labels.findIndex((label) => label.toLowerCase() === said[0]?.toLowerCase());
    if (num < 0 && said.length > 0) throw new WrongForm(`“${said[0]}” is none of these: ${labels.join(', ')}.`);
    return { num: Math.max(0, num) };
  }
  if (section.type !== 'icon') return { content: said.length > 0 ? encodeURIComponent(asMarkup(said.join('\n'))) : '' };
  const known = section.items[stageId]?.icons ?? [];
  const icons = said.map((label, index): Renamed => {
    const same = known.find((icon) => icon?.label === label);
    if (same) return same;
    const before = said.length === known.length && !said.includes(known[index]?.label ?? '') ? known[index] : undefined;
    return { id: crypto.randomUUID(), iconurl: '', icontype: '', label, ...(before && { before }) };
  });
  return { icons };
}
