import { type ScreenAnswer, screen } from '#contract/ai/screen.ts';
import { isRecord } from '#contract/plain-data.ts';
import { mainColorOf } from '../brand.ts';
import { readFrame, writeFrame } from '../frame-lines.ts';
import { htmlOfScreen } from '../screen-html.ts';
import { deviceOf, type ScreenLook, screenLookOf } from '../screen-look.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({
  asked: ['genui', 'genwireframelite'],
  answers: screen,
  reply(answer, { asked, data, brand }) {
    const look = isRecord(data.reference) ? screenLookOf(data.reference) : undefined;
    const fitting = look ? undefined : deviceOf(data);
    const drawn = look ? alike(answer, look) : { ...answer, ...fitting };
    const own = brand && { accent: mainColorOf(brand) ?? look?.accent, headingFont: brand.headingFont, bodyFont: brand.bodyFont };
    const html = htmlOfScreen(drawn, { ...look, ...own, isWhole: asked === 'genwireframelite' });
    return { html, title: answer.title, device: drawn.device, viewportWidth: fitting?.viewportWidth };
  },
  changes: { as: 'lines', read: readFrame, write: writeFrame },
});

/** Screens of one application have one device and one menu. */
const alike = (answer: ScreenAnswer, { device, menu }: ScreenLook): ScreenAnswer => ({ ...answer, device, menu: [...menu] });
