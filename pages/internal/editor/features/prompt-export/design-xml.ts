import { htmlDecode, htmlEncode } from '#common/utils/escaping.ts';

/** What only says how something looks, which the picture shows. */
const looks = new Set(
  `fillColors fillType fillAlpha f ft fa borderColors borderWidth borderType borderRadius borderShow bc bw bt br bs shadowType st
   fontWeight fontStyle textDecoration fw fy td charSpace lineHeight cs lh padding textPadding pd tp opacity op crop cr flip fl
   grayScale gs maintainSize ms colorEnabled ce showAltText sa rgb iconPlace ip currentColorsData caption`.split(/\s+/),
);

/** A property with its value, in the saved form or the short one. */
const property = /<(p|property)\b([^>]*?)(?:\/>|>([\s\S]*?)<\/\1>)/g;

const nameIn = (tag: string, attributes: string) => new RegExp(`\\s${tag === 'p' ? 'n' : 'name'}="([^"]*)"`).exec(attributes)?.[1] ?? '';

/** Leaves out how things look, and what then is empty. */
export const aggressiveReduceXML = (xml: string): string =>
  xml
    .replace(property, (all, tag, attributes) => (looks.has(nameIn(tag, attributes)) ? '' : all))
    .replaceAll(/<(s|settings)>\s*<\/\1>|<(?:s|settings)\s*\/>/g, '')
    .replaceAll(/>\s+</g, '><');

/** Leaves out what only the editor needs. */
export const reduceXMLTokens = (xml: string): string =>
  xml
    .replaceAll(/\s(?:eid="[^"]*"|groupid=""|angle="0"|locked="(?:true|false)"|type="(?:String|Number|int|uint|Boolean)")(?=[^<>]*>)/g, '')
    .replaceAll(/<(p|property|qzGroupList)\b[^>]*><\/\1>/g, '')
    .replaceAll(/>\s+</g, '><');

/** Replaces the ids of pictures by addresses that work outside the editor. */
export const fixXML = (xml: string, addressOf: (id: string) => string): string =>
  xml.replace(property, (all, tag, attributes, value = '') => {
    const isPicture = isImage(nameIn(tag, attributes)) || isIcon(nameIn(tag, attributes));
    const address = isPicture && addressOf(value.trim());
    return address ? `<${tag}${attributes}>${htmlEncode(address)}</${tag}>` : all;
  });

/** The addresses of the images, then those of the icons, each once. */
export function extractImageUrls(xml: string): string[] {
  const found = [...xml.matchAll(property)].map(([, tag = '', attributes = '', value = '']) => ({
    name: nameIn(tag, attributes),
    value: htmlDecode(value.trim()),
  }));
  const valuesOf = (isIt: (name: string) => boolean) => found.filter(({ name }) => isIt(name)).map(({ value }) => value);
  return [...new Set([...valuesOf(isImage), ...valuesOf(isIcon)].filter((value) => /^https?:\/\//.test(value)))];
}

const isImage = (name: string) => name === 'imageID' || name === 'iid';
const isIcon = (name: string) => name === 'icon' || name === 'ic';
