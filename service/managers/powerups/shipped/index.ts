import type { PowerupRecord } from '#contract/records/PowerupRecord.ts';

interface Shipped extends Omit<PowerupRecord, 'iconURL' | 'thumbnailURL'> {
  /** The names of its pictures in `pictures/`, in their order. */
  readonly screenshots: readonly string[];
}

/** What the store starts with. Each is a folder here, written as any author would: copy one to begin your own. */
export const shippedPowerups: readonly Shipped[] = [
  {
    id: 'translations',
    name: 'Translations',
    source: 'url',
    slug: 'translations',
    description: 'Write the texts of a page in other languages, and see the page in them.',
    detailsMarkdown: [
      'See whether a screen still holds when its words get longer, before anybody builds it.',
      '- Choose a language, and write beside each text what it says there.',
      '- **Preview** shows the page in that language. Your design stays as it is.',
      '- Everybody who edits the project writes in the same list.',
    ].join('\n\n'),
    category: 'Content',
    mode: 'all',
    isPublic: true,
    screenshots: ['translations-texts', 'translations-preview'],
  },
];

const pages = import.meta.glob<string>('./*/*.{html,js,css}', { query: '?raw', import: 'default' });
const pictures = import.meta.glob<string>('./pictures/*.{webp,svg}', { query: '?inline', import: 'default' });

export async function readShipped(slug: string, name: string): Promise<Buffer | undefined> {
  const text = await pages[`./${slug}/${name}`]?.();
  return text === undefined ? undefined : Buffer.from(text);
}

/** `path` is that in the folder of the power-up's pictures. */
export async function readShippedPicture(id: string, path: string): Promise<{ type: string; content: Buffer } | undefined> {
  const [, kind = '', name = ''] = /^(icon|thumbnail|screenshots)\/([\w-]+)$/.exec(path) ?? [];
  const shipped = shippedPowerups.find((each) => each.id === id);
  if (!shipped) return undefined;
  const file = kind === 'icon' ? `${id}.svg` : kind === 'thumbnail' ? `${shipped.screenshots[0]}.webp` : `${name}.webp`;
  const address = await pictures[`./pictures/${file}`]?.();
  if (address === undefined) return undefined;
  const [head = '', data = ''] = [address.slice(0, address.indexOf(',')), address.slice(address.indexOf(',') + 1)];
  const content = Buffer.from(head.endsWith('base64') ? data : decodeURIComponent(data), head.endsWith('base64') ? 'base64' : 'utf8');
  return { type: file.endsWith('.svg') ? 'image/svg+xml' : 'image/webp', content };
}
