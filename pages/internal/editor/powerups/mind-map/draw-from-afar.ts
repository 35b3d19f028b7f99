import { html, type TemplateResult } from 'lit';
import { type MindMap, sidesOfBranches } from '#contract/powerups/mind-map.ts';
import { Strokes, widthOfWords } from '../base/strokes.ts';
import { topicsIn } from './draw-mind-map.ts';
import { topicLook } from './looks.ts';
import { placeMap } from './place-map.ts';
import type { QZ_MindMap_ID } from './QZ_MindMap_ID.ts';

/** The height of a line in heights of the letters, the widest topic, and the room beside and around the words of the root, a main branch and others. */
const [lineHeight, widest] = [1.35, 320];
const rooms = [
  { letters: 1.3, beside: 18, around: 10 },
  { letters: 1, beside: 14, around: 7 },
  { letters: 1, beside: 10, around: 5 },
] as const;

/**
 * A map as it looks where nobody can read it: its branches, and strokes for the words. The browser lays out the topics themselves many times as
 * long. Nothing for one with pictures, which show from afar, too, or with topics in larger letters, which can be read there.
 */
export function drawFromAfar(map: QZ_MindMap_ID, { nodeData: root, arrows, summaries }: MindMap): TemplateResult | undefined {
  const { width, height, fontSize, mindmapTheme: theme, folded, layout } = map;
  const topics = topicsIn(map, root).map((topic) => ({ ...topic, look: topicLook(topic.node.style) }));
  if (topics.some(({ node, look }) => node.image || isLarge(look.fontSize, rooms[0].letters * fontSize))) return undefined;
  const texts = new Map(
    topics.map(({ node, depth }) => {
      const { letters, beside, around } = rooms[depth] ?? rooms[2];
      const [length, free] = [widthOfWords(node.topic, letters * fontSize), widest - 2 * beside];
      const lines = Math.max(1, Math.ceil(length / free));
      const line = letters * lineHeight * fontSize;
      return [
        node.id,
        { length, beside, around, line, lines, width: Math.min(length, free) + 2 * beside, height: lines * line + 2 * around },
      ] as const;
    }),
  );
  const labels = new Map(
    [...arrows, ...summaries].map(({ id, label }) => [id, { width: widthOfWords(label, fontSize), height: lineHeight * fontSize }]),
  );
  const sizeOf = (id: string) => texts.get(id) ?? labels.get(id) ?? { width: 0, height: 0 };
  const placed = placeMap({ root, folded, direction: layout, sides: sidesOfBranches(root), summaries, arrows, sizeOf });
  const [branches, grounds, words] = [new Strokes(), new Strokes(), new Strokes()];
  for (const { node, depth, color, look } of topics) {
    const [box, text] = [placed.topics.get(node.id), texts.get(node.id)];
    if (!box || !text) continue;
    branches.add(theme === 'plain' ? '#98a39e' : color, placed.branches.get(node.id) ?? '');
    const usual = ['var(--root)', `color-mix(in srgb, ${color} 16%, var(--ground))`][depth] ?? '';
    const ground = [look.backgroundColor, look.background].find((fill) => fill && CSS.supports('color', fill)) ?? usual;
    if (ground) grounds.add(ground, `M${box.x} ${box.y}h${box.width}v${box.height}h${-box.width}z`);
    for (let at = 0; at < text.lines; at++)
      words.add(
        look.color ?? (depth === 0 ? 'var(--on-root)' : ''),
        `M${box.x + text.beside} ${box.y + text.around + (at + 0.5) * text.line}h${Math.min(text.length, box.width - 2 * text.beside)}`,
      );
  }
  for (const { line } of placed.arrows.values()) branches.add('currentColor', line);
  for (const { bracket } of placed.summaries.values()) branches.add('currentColor', bracket);
  const { box } = placed;
  return html`<div class="mind-map is-${theme || 'default'}" data-theme=${theme === 'dark' ? 'dark' : 'light'}>
    <svg class="look-afar map-afar" width=${width} height=${height} viewBox="${box.x - margin} ${box.y - margin} ${box.width + 2 * margin} ${box.height + 2 * margin}"
      preserveAspectRatio="none" role="img" aria-label="${map.kindTitle}, ${topics.length} topics">
      ${branches.lines()}${grounds.fills()}${words.words()}
    </svg>
  </div>`;
}

const margin = 36;

/** A size in other units than pixels may be any. */
const isLarge = (size: string | undefined, usual: number): boolean =>
  size !== undefined && !(size.endsWith('px') && Number.parseFloat(size) <= usual);
