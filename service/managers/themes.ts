/*
 * Answers requests for themes and for saved components, and draws the thumbnails of themes. Themes
 * are not stored: `themesOf` builds them for a component type from the tables below, and
 * `findTheme` finds one again by its id alone. `writeTheme` turns a look into component XML and
 * `drawTheme` turns the same look into an SVG, so a change in a table shows in both. An id that is
 * no theme is looked up in the store and then among the team templates.
 */
import { QZ_WireframeStoreManager } from '#contract/managers/QZ_WireframeStoreManager.ts';
import { writeProperty } from '#contract/saved-property.ts';
import { text } from '#contract/shapes.ts';
import { answer, anybody, formPath, type Manager } from '../base/manager.ts';
import { sendPublic } from '../base/send-file.ts';
import { Store } from './packs/Store.ts';
import { TeamTemplates } from './team-templates/TeamTemplates.ts';

/** The designs that a component can take with one press. */
export default {
  calls: {
    QZ_WireframeStoreManager: answer(QZ_WireframeStoreManager, {
      listThemeComponents: anybody((_service, { type }) => themesOf(type).map(({ id, name }) => ({ id, name }))),
      loadDBComponent: anybody(async (service, { id, project, isFile }, caller) => {
        const theme = findTheme(id);
        if (theme) return { id, name: theme.name, theme: true, data: writeTheme(theme) };
        // Themes are open to everybody, but whatever else has an id needs a signed-in user.
        if (!caller) return null;
        // Without a target project, no project receives the files of the component.
        const target = isFile ? null : project?.id;
        // Team templates are asked only when the store has nothing under this id.
        return (await service.use(Store).load(caller, id, target)) ?? service.use(TeamTemplates).load(caller, id, target);
      }),
    }),
  },

  paths: {
    'GET /files/app/lattico/dbcomponents/thumbnails/:file': formPath(
      { file: text },
      anybody((_service, { file, reply }) => {
        // The name ends in .png though the answer is an SVG; the content type tells the browser.
        // `QZ_BarChart-blue.png` leads to the theme `QZ_BarChart-blue`.
        const theme = findTheme(file.replace(/\.png$/, ''));
        return sendPublic(reply, 'image/svg+xml', theme && drawTheme(theme.look));
      }),
    ),
  },
} satisfies Manager;

type Look = { fontColor: string } & Record<string, string | number>;

/**
 * The keys are written out as property names, so they must match those of the components. `more`
 * comes last and wins: Pill gets a radius of 24 instead of 6.
 */
const box = (fillColor: string, borderColor: string, fontColor: string, more = {}): Look => ({
  fillColor,
  fillType: 'solid',
  fillAlpha: 1,
  borderColor,
  borderWidth: 1,
  borderType: 'solid',
  borderRadius: 6,
  shadowType: 'none',
  fontColor,
  ...more,
});

/**
 * Has no `fillColor`, and by that `drawTheme` knows to leave out the frame.
 */
const letters = (fontColor: string, fontSize: number, fontWeight = 'normal'): Look => ({ fontColor, fontSize, fontWeight });

/**
 * The names become part of the ids in lower case. Renaming one changes its id, and two in a group
 * must not differ by case alone.
 */
const looks: Record<'box' | 'letters', Record<string, Look>> = {
  box: {
    Ink: box('#1F2925', '#1F2925', '#FFFFFF'),
    Outline: box('#FFFFFF', '#1F2925', '#1F2925'),
    Quiet: box('#F1F3F2', '#F1F3F2', '#1F2925'),
    Primary: box('#2563EB', '#2563EB', '#FFFFFF'),
    Tinted: box('#D3E3FD', '#D3E3FD', '#1D4ED8'),
    Pill: box('#6D4AD6', '#6D4AD6', '#FFFFFF', { borderRadius: 24 }),
    Success: box('#15803D', '#15803D', '#FFFFFF'),
    Warning: box('#FCEFC4', '#F5C542', '#6B4A00'),
    Danger: box('#D12F36', '#D12F36', '#FFFFFF'),
    Raised: box('#FFFFFF', '#E5E9E7', '#1F2925', { borderRadius: 10, shadowType: 'custom::0::4::12::0::#000000::0.15' }),
    Poster: box('#F5C542', '#000000', '#000000', { borderWidth: 2, borderRadius: 0, shadowType: 'custom::4::4::0::0::#000000::1' }),
    Draft: box('#FFFFFF', '#8B9490', '#5A635F', { borderType: 'dashed' }),
  },
  letters: {
    Title: letters('#1F2925', 28, 'bold'),
    Heading: letters('#1F2925', 20, 'bold'),
    Body: letters('#333333', 14),
    Caption: letters('#68716D', 12),
    Accent: letters('#2563EB', 14, 'bold'),
    Error: letters('#D12F36', 14),
  },
};

/** The colours of what shows a value: that of the value itself, and that of what it moves or stands on. */
const accents: Record<string, readonly [value: string, ground: string]> = {
  Ink: ['#1F2925', '#DDE2E0'],
  Blue: ['#2563EB', '#D3E3FD'],
  Violet: ['#6D4AD6', '#E4DCFB'],
  Green: ['#15803D', '#CDEBD7'],
  Amber: ['#B45309', '#FCEFC4'],
  Red: ['#D12F36', '#FBD9DA'],
};

/** Each kind has names of its own for its colours. */
const colorsOf: Record<string, (value: string, ground: string) => Readonly<Record<string, string>>> = {
  QZ_HorizontalSlider2: (value, ground) => ({ btnColor: value, progressColor: value, lineColor: ground }),
  QZ_ProgressBar2: (value, ground) => ({ progressColors: value, fillColors: ground }),
  QZ_VScrollBar2: (value, ground) => ({ scrollColor: value, iconColor: value, bgColor: ground, borderColor: ground }),
  QZ_CheckboxGroup2: (value) => ({ iconColor: value }),
  QZ_BarChart: (value, ground) => ({ fillColors: value, axisColor: ground }),
  QZ_LineChart: (value, ground) => ({ lineColor: value, axisColor: ground }),
  QZ_DoughnutChart: (value) => ({ pieColor: value }),
  // Here the value colours the text of the header, and the ground fills it.
  QZ_DataGrid: (value, ground) => ({ headerFillColors: ground, headerFontColor: value, borderColor: ground }),
};

/** The kinds that have no box. */
const bareKinds = /^QZ_(Text|Label|BulletList|CheckBox|RadioButton)2?(_html)?$/;

function themesOf(type: string) {
  // The type comes from the request. Without the check for own keys, `constructor` would find an
  // inherited function.
  const colored = Object.hasOwn(colorsOf, type) ? colorsOf[type] : undefined;
  const all = colored
    ? Object.fromEntries(Object.entries(accents).map(([name, [value, ground]]) => [name, { fontColor: value, ...colored(value, ground) }]))
    : bareKinds.test(type)
      ? looks.letters
      : looks.box;
  // Ids are split at the hyphen and the type goes into XML as it stands, so a type with anything
  // but word characters gets no themes. An unknown type of word characters gets the box looks.
  return Object.entries(/^\w+$/.test(type) ? all : {}).map(([name, look]) => ({ id: `${type}-${name.toLowerCase()}`, name, type, look }));
}

/**
 * The whole id must match. The id of a team template, a UUID, has a first part that passes as a
 * type, but no theme bears the full id, so it falls through to the other lookups.
 */
const findTheme = (id: string) => themesOf(id.split('-')[0] ?? '').find((theme) => theme.id === id);

function writeTheme({ type, look }: { type: string; look: Look }): string {
  const properties = Object.entries(look).map((entry) => writeProperty(...entry));
  return `<library version="1.0"><component type="${type}"><settings>${properties.join('')}</settings></component></library>`;
}

function drawTheme({ fillColor, borderColor, borderWidth, borderType, borderRadius, shadowType = '', ...font }: Look): string {
  // `custom::0::4::12::0::#000000::0.15` gives x 0, y 4, blur 12 and opacity 0.15; the fifth and
  // sixth parts are skipped. `none` has no further parts, so there is no opacity and no shadow.
  const [, x, y, blur, , , opacity] = String(shadowType).split('::');
  // The blur is drawn at a third: 12 becomes 4 pixels.
  const shadow = opacity ? `style="filter: drop-shadow(${x}px ${y}px ${Number(blur) / 3}px rgba(0, 0, 0, ${opacity}))"` : '';
  const line = `stroke="${borderColor}" stroke-width="${borderWidth}" stroke-dasharray="${borderType === 'dashed' ? '4 3' : 'none'}"`;
  // The radius stops at 14, half the height of the frame, so Pill with its 24 gets fully round
  // ends.
  const frame = `<rect x="10" y="12" width="60" height="28" rx="${Math.min(14, Number(borderRadius))}" fill="${fillColor}" ${line} ${shadow}/>`;
  // Box looks and accent colours set no font size or weight, so they fall back to 13 and normal.
  const face = `font-family="sans-serif" font-size="${font.fontSize ?? 13}" font-weight="${font.fontWeight ?? 'normal'}" fill="${font.fontColor}"`;
  const word = `<text x="40" y="26" text-anchor="middle" dominant-baseline="central" ${face}>Aa</text>`;
  // Looks without a `fillColor`, such as those of letters and charts, show only the sample letters
  // in their font colour.
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 52">${fillColor ? frame : ''}${word}</svg>`;
}
