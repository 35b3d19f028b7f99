/*
 * Offers ready-made groups of components as palette items, here a sign-in form. The form is a
 * plain table of parts, which is turned into library markup once, when the module loads, and
 * handed on as the data of the item.
 */
import { writeProperty } from '#contract/saved-property.ts';
import { kind, type QZ_ComponentItem } from '../../components/base/family.ts';
import { line, roundedRectPath } from '../../components/base/path-data.ts';

type Part = readonly [
  type: string,
  box: readonly [x: number, y: number, w: number, h: number],
  values?: Readonly<Record<string, string | number>>,
];

const label = { fontSize: 13, fontWeight: 'bold' };

/**
 * Boxes are measured from the corner of the form. A margin of 24 on both sides leaves 320 - 48 =
 * 272 for the contents.
 */
const signIn: readonly Part[] = [
  ['QZ_Rectangle2', [0, 0, 320, 336]],
  ['QZ_Text', [24, 24, 272, 32], { text: 'Sign in', fontSize: 22, fontWeight: 'bold' }],
  ['QZ_Text', [24, 72, 272, 20], { text: 'Email', ...label }],
  ['QZ_TextInput2', [24, 96, 272, 40], { text: 'ada@example.com' }],
  ['QZ_Text', [24, 152, 272, 20], { text: 'Password', ...label }],
  ['QZ_TextInput2', [24, 176, 272, 40], { text: '••••••••' }],
  ['QZ_Button2', [24, 240, 272, 40], { text: 'Sign in' }],
  ['QZ_Text', [24, 292, 272, 20], { text: 'Forgot password?', fontSize: 13, textAlign: 'center' }],
];

/** Several components as one group, which the palette offers beside single ones. */
export const readyMade: readonly QZ_ComponentItem[] = [
  {
    ...kind(
      'ready-sign-in',
      'Sign-in form',
      'sign in log in login account register email password',
      `${roundedRectPath(25.5, 4.5, 45, 47)}${roundedRectPath(31.5, 17.5, 33, 7, 1)}${roundedRectPath(31.5, 28.5, 33, 7, 1)}`,
      line(31, 11, 16) + roundedRectPath(31, 40, 34, 7, 1),
    ),
    data: write(signIn),
  },
];

function write(parts: readonly Part[]): string {
  const components = parts.map(([type, [x, y, w, h], values = {}], index) => {
    const settings = Object.entries(values).map(([name, value]) => writeProperty(name, value));
    // The index makes the ids unique within the form: the email input, at index 3, becomes p3. The
    // groupid must equal the id of the qzgroup below, which holds the parts together.
    return `<component type="${type}" eid="p${index}" cid="p${index}" x="${x}" y="${y}" w="${w}" h="${h}" groupid="whole"><settings>${settings.join('')}</settings></component>`;
  });
  return `<library version="1.0">${components.join('')}<qzGroupList><qzgroup id="whole" parent=""></qzgroup></qzGroupList></library>`;
}
