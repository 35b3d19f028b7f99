import { journey } from '#contract/ai/journey.ts';
import { assetPath } from '#contract/artwork.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { isRecord } from '#contract/plain-data.ts';
import {
  type Cell,
  changes,
  contentOf,
  firstLook,
  type Icon,
  type Journey,
  levelOf,
  newJourney,
  newSectionColor,
  readJourney,
  type Section,
  type Stage,
} from '#contract/powerups/journey.ts';
import { asMarkup, journeyOf } from '#contract/powerups/journey-steps.ts';
import { readPack } from '../../stock/artwork/sources.ts';
import { inOneLine } from '../parts.ts';
import { type Line, writer } from '../writer.ts';

const feelings = ['delighted', 'content', 'unsure', 'frustrated'];

/** What a line stands for: a stage, what meets it in a row, or a row. */
type Known = { readonly stage?: Stage; readonly section?: Section };

/** In another language it keeps its picture, where there is none for the new word. */
type Renamed = Icon & { before?: Icon | undefined };

/** The rows stand behind all stages, and belong to none. */
const rowMark = 'Row: ';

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
      const cells = (stage: Stage): Line[] =>
        map.sections.flatMap((section) =>
          section.type === 'image' ? [] : { text: cellLine(section, stage.id), of: { stage, section } satisfies Known },
        );
      const stages = map.stages.flatMap((stage) => [{ text: headingOf(stage), of: { stage } satisfies Known }, ...cells(stage)]);
      const rows = map.sections.map(
        (section): Line => ({ text: rowMark + inOneLine(section.name), level: 0, of: { section } satisfies Known }),
      );
      return { title: inOneLine(map.stageName), lines: [...stages, ...rows] };
    },
    write({ title, lines }, present) {
      const map = readJourney(structuredClone(present));
      if (title && title !== inOneLine(map.stageName)) map.stageName = title;
      const [rows, others] = [lines.filter(isRow), lines.filter((line) => !isRow(line))];
      writeRows(map, rows);
      const { stages } = map;
      map.stages = [];
      /** What is still said of each stage, by the ids of the rows. */
      const said = new Map<string, Set<string>>();
      for (const { text, of } of others) {
        const known = of as Known | undefined;
        const heading = /^#\s*(.*)$/.exec(text)?.[1];
        if (heading !== undefined || (known && !known.section)) {
          const before = stages.find(({ id }) => id === known?.stage?.id);
          if (before) map.stages.push(before);
          const stageId = before?.id ?? changes.addstage(map);
          if (!before || text !== headingOf(before)) changes.updatestage(map, { stageId, stage: { stage: heading ?? text } });
          said.set(stageId, new Set());
          continue;
        }
        const stageId = map.stages.at(-1)?.id;
        const { name, words } = readCell(text, known?.section);
        const own = map.sections.find(({ id }) => id === known?.section?.id);
        const named = map.sections.find((each) => isSameText(each.name, name));
        // A small model miscounts: what it calls by the name of another row is about that.
        const isOwn = own && [own, known?.section].some((each) => isSameText(each?.name, name));
        const section = isOwn ? own : (named ?? own);
        if (!stageId || !section) continue;
        for (const { id } of [section, own ?? section]) said.get(stageId)?.add(id);
        const isUntouched = known?.stage?.id === stageId && text === cellLine(known.section ?? section, stageId);
        if (!isUntouched && wordsOf(section, stageId) !== words) writeWords(map, section, stageId, words);
      }
      // What somebody wants to have gone leaves its cell empty.
      for (const { id: stageId } of stages)
        for (const section of map.sections)
          if (said.get(stageId)?.has(section.id) === false && section.type !== 'image' && wordsOf(section, stageId))
            writeWords(map, section, stageId, '');
      return answer(map);
    },
  },
});

const headingOf = ({ stage }: Stage) => `# ${inOneLine(stage)}`;
const cellLine = (section: Section, stageId: string) => `${inOneLine(section.name)}: ${wordsOf(section, stageId)}`;
const isRow = ({ text, of }: Line) => text.startsWith(rowMark) || (isRecord(of) && !of.stage);
const isSameText = (one: unknown, other: string) => inOneLine(one).toLowerCase() === other.toLowerCase();

/** "What they do: Looks around"; in another language the row may have another name. */
function readCell(text: string, section: Section | undefined): { name: string; words: string } {
  const own = `${inOneLine(section?.name)}:`;
  if (section && text.startsWith(own)) return { name: inOneLine(section.name), words: text.slice(own.length).trim() };
  const [, name = '', words = text] = /^([^:]+):\s*(.*)$/.exec(text) ?? [];
  return { name: name.trim(), words: words.trim() };
}

/** Rows keep all that they hold, in the order of their lines. A new one has words. */
function writeRows(map: Journey, lines: readonly Line[]): void {
  const before = [...map.sections];
  const colours = before.map(({ color }) => color);
  const ids = lines.flatMap(({ text, of }) => {
    const name = text.replace(rowMark, '').trim();
    const known = before.find(({ id }) => id === (of as Known | undefined)?.section?.id);
    if (known && name && name !== inOneLine(known.name)) changes.updatesection(map, { sectionId: known.id, section: { name } });
    if (known) return known.id;
    return name ? changes.addsection(map, { section: { name, type: 'text', color: colours[0] ?? newSectionColor } }) : [];
  });
  map.sections = ids.flatMap((sectionId) => map.sections.find(({ id }) => id === sectionId) ?? []);
}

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
    const labels = parts.filter(Boolean);
    const icons = labels.map((label, index): Renamed => {
      const before = labels.length === known.length && !labels.includes(known[index]?.label ?? '') ? known[index] : undefined;
      const fresh = { id: crypto.randomUUID(), iconurl: '', icontype: '', label, ...(before && { before }) };
      return known.find((icon) => icon.label === label) ?? fresh;
    });
    changes.setcell(map, { sectionId, stageId, cell: { icons } });
  } else changes.setcell(map, { sectionId, stageId, cell: { content: encodeURIComponent(asMarkup(parts.join('\n'))) } });
}
