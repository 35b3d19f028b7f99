import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { afterPaint } from '#common/utils/next-frame.ts';
import type { Feature } from '../Feature.ts';

/** The window's notice channel, and what it hears there of its own project. */
export const notices: Feature = {
  parts: {
    barLeft({ projectObj }) {
      // A project that is gone for good is told of elsewhere in the bar, and one that is being left not at all.
      if (qz_main.derezBarController?.isLeaving || qz_main.rtc?.refusal || (!projectObj?.isdeleted && !projectObj?.readonly))
        return nothing;
      const [name, text] = projectObj.isdeleted ? (['trash', 'This project is in the trash'] as const) : (['lock', 'Locked'] as const);
      return html`<span class="qz-tag" role="status">${icon(name)}${text}</span>`;
    },
  },
  async start(editor) {
    await afterPaint();
    if (qz_main.rtc) await (await import('./follow-project.ts')).followProject(editor);
  },
};
