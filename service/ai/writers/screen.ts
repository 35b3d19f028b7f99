import { type ScreenAnswer, screen } from '#contract/ai/screen.ts';
import { isRecord } from '#contract/plain-data.ts';
import { mainColorOf } from '../layouts/brand.ts';
import { frameChanges } from '../layouts/frame-lines.ts';
import { htmlOfScreen } from '../layouts/screen-html.ts';
import { deviceOf, type ScreenLook, screenLookOf } from '../layouts/screen-look.ts';
import { toolWriter } from '../writer.ts';

export default toolWriter({
  asked: ['genui', 'genwireframelite'],
  answers: screen,
  told({ data }) {
    const frame = data.reference ? undefined : deviceOf(data);
    return frame ? `It goes into a frame that is ${frame.device}, unless the user names another device.` : '';
  },
  reply(answer, { asked, data, brand }) {
    const look = isRecord(data.reference) ? screenLookOf(data.reference) : undefined;
    const frame = look ? undefined : deviceOf(data);
    const drawn = look ? alike(answer, look) : answer;
    const own = brand && { accent: mainColorOf(brand) ?? look?.accent, headingFont: brand.headingFont, bodyFont: brand.bodyFont };
    const isFitting = frame?.device === drawn.device;
    const height = isFitting && data.fillsPage === true ? Number(Object(data.modifyData).height) || undefined : undefined;
    const html = htmlOfScreen(drawn, { ...look, ...own, isWhole: asked === 'genwireframelite', height });
    return { html, title: answer.title, device: drawn.device, viewportWidth: isFitting ? frame.viewportWidth : undefined };
  },
  changes: frameChanges,
});

/** Screens of one application have one device and one menu. */
const alike = (answer: ScreenAnswer, { device, menu }: ScreenLook): ScreenAnswer => ({ ...answer, device, menu: [...menu] });
