import { type MindMapTopic, mindMap } from '#contract/ai/topics.ts';
import { assetPath } from '#contract/artwork.ts';
import { matchArtwork } from '#contract/match-artwork.ts';
import { isRecord } from '#contract/plain-data.ts';
import { readPack } from '../../stock/artwork/sources.ts';
import { colourPart, textPart, wordingOf } from '../lines/parts.ts';
import { type AnyTreeNode, treeLines, treeOfLines } from '../lines/tree-lines.ts';
import { isEmoji } from '../pictures/emoji-for.ts';
import { filledIn, writer } from '../writer.ts';

/** The form of a line, as in "Honey | 🍯 | colour: #c4930f | link: https://example.org". */
const wording = wordingOf<Record<string, unknown>>([
  textPart('topic'),
  {
    form: isEmoji,
    say: ({ icons }) => (Array.isArray(icons) ? icons.join('') : ''),
    hear: (node, icon) => void Object.assign(node, { icons: icon ? [icon] : [] }),
  },
  colourPart('branchColor'),
  textPart('hyperLink', 'link'),
]);

export default writer({
  asked: ['QZ_MindMap_ID'],
  answers: mindMap,
  reply({ topic, branches }) {
    const write = ({ topic, emoji, colour, link, topics = [] }: MindMapTopic): AnyTreeNode => ({
      id: crypto.randomUUID(),
      topic,
      ...filledIn({ icons: emoji && [emoji], branchColor: colour, hyperLink: link }),
      children: topics.map(write),
    });
    return answer(write({ topic, topics: branches }));
  },
  /** New topics have a picture, where one shows them. */
  async finish({ generatedmindmap }) {
    const { nodeData } = JSON.parse(String(generatedmindmap));
    const { entries } = await readPack('emoji');
    const show = (topic: AnyTreeNode) => {
      const found = topic.image === undefined && !topic.icons ? matchArtwork(String(topic.topic), entries) : undefined;
      if (found && isMeant(String(topic.topic).toLowerCase(), found)) topic.image = iconOf(found.n);
      if (topic.image === null) delete topic.image;
      for (const child of topic.children) show(child);
    };
    // What stands in the middle needs none.
    if (isRecord(nodeData)) show(Object.assign(nodeData as AnyTreeNode, { image: nodeData.image ?? null }));
    return answer(nodeData);
  },
  changes: {
    as: 'lines',
    read(present) {
      const { nodeData } = Object(present);
      return { title: String(Object(nodeData).topic ?? ''), lines: treeLines(withoutIcons(nodeData), wording) };
    },
    hint: () => 'The marks say how deep a topic stands. Behind it can stand an emoji, "colour: #2f7fc4" for its branch, and "link: …".',
    write({ title, lines }, present) {
      const { nodeData } = Object(present);
      const root = treeOfLines(lines, wording) ?? nodeData;
      // The title of a mind map is the topic in its middle.
      const isRenamed = title && title !== String(nodeData?.topic ?? '') && root.topic === nodeData?.topic;
      return answer(isRenamed ? { ...root, topic: title } : root);
    },
  },
});

/** What has no picture now is to have none later either. */
const withoutIcons = (topic: unknown): unknown => {
  if (!isRecord(topic)) return topic;
  const children = Array.isArray(topic.children) ? topic.children.map(withoutIcons) : [];
  return { ...topic, image: topic.image ?? null, children };
};

const iconOf = (name: string) => ({ url: assetPath('illustrations', 'emoji', name), width: 22, height: 22, fit: 'contain' });

/** An icon that shows more than the topic says is beside the point, as a taxi for taxes. */
const isMeant = (topic: string, { l, tags }: { readonly l: string | null; readonly tags?: string | null }): boolean =>
  (l ?? topic)
    .toLowerCase()
    .split(/[\s-]+/)
    .every((word) => topic.includes(word)) || tags?.toLowerCase().split(', ').includes(topic) === true;

const answer = (nodeData: unknown) => ({ generatedmindmap: JSON.stringify({ nodeData }) });
