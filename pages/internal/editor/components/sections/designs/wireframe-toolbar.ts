/*
 * Extends the toolbar of design frames with the sizes and items of wireframes, a button that
 * copies a build prompt, and a request for similar screens. All of it leans on
 * getModifyDesignData: without that data a change is refused with the frame's own message, the
 * copy has nothing to offer, and the request goes out without a reference.
 */
import { tellProblem } from '#common/problems.ts';
import { isCopied } from '#common/utils/clipboard.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { aiSource } from '../../base/ai-source.ts';
import { html, toolButton } from '../../base/kind.ts';
import { skillFields } from '../../base/prompt-skill.ts';
import { wireframeItems } from './added-items.ts';
import { QZ_DesignFrame_IDQuickSettings } from './design-toolbar.ts';
import type { QZ_WireframeLite_ID } from './QZ_WireframeLite_ID.ts';
import { screenSizes } from './sizes.ts';

/** The quick toolbar of a wireframe. It also makes further screens in the style of this one, and a prompt for those who build it. */
export class QZ_WireframeLite_IDQuickSettings extends QZ_DesignFrame_IDQuickSettings<QZ_WireframeLite_ID> {
  protected override readonly sizes = screenSizes;
  protected override readonly added = wireframeItems;

  override controls() {
    // Nobody awaits a click, so the rejection has to be caught here to reach the user.
    return [...super.controls(), toolButton('Copy AI prompt', 'copy', () => void this.copyPrompt().catch(tellProblem))];
  }

  protected override whyNotChanged(frame: QZ_WireframeLite_ID): string | undefined {
    return frame.getModifyDesignData() ? undefined : frame.getModifyFailureMessage();
  }

  protected override askSimilar(frame: QZ_WireframeLite_ID, prompt: string, signal: AbortSignal) {
    const reference = frame.getModifyDesignData();
    // A pinned width of 0 counts as none, and the width of the design is taken.
    const request = { prompt, component: frame.eid, beside: frame.cid, viewportWidth: frame._pinnedFrameWidth || frame.designWidth };
    // The reference is left out altogether when there is none. The skill fields are spread last,
    // so they win over fields of the same name.
    return aiSource()?.aiToolSync({ ...request, ...(reference && { reference }), ...skillFields(frame) }, 'genwireframelite', signal);
  }

  private async copyPrompt(): Promise<void> {
    const [frame] = this.components;
    const design = frame?.getModifyDesignData();
    if (!frame || !design) return display_ActionIndicator('Nothing to copy');
    // The dialog claims that the prompt is on the clipboard, so it may open only after the copy
    // has succeeded.
    if (!(await isCopied(buildPrompt(JSON.stringify(design), frame)))) return display_ActionIndicator('The prompt could not be copied');
    await openDialog({ title: 'AI prompt copied', width: 460, body: () => nextSteps });
  }
}

/**
 * Needs only the two measures of a frame: 390 and 844 give the line 'Screen size: 390 x 844 px.'
 */
export const buildPrompt = (
  design: string,
  { designWidth, designHeight }: Pick<QZ_WireframeLite_ID, 'designWidth' | 'designHeight'>,
): string =>
  [
    'Build this UI screen as a clean, responsive web interface.',
    'Match the layout, hierarchy, spacing, and component types described below.',
    '',
    `Screen size: ${designWidth} x ${designHeight} px.`,
    '',
    '## Wireframe structure (JSON)',
    '```json',
    design,
    '```',
  ].join('\n');

const nextSteps = html`<div class="frame-steps"><p>
    A build prompt describing this screen is on your clipboard. Paste it into an AI coding tool to generate the UI, such as <b>Codex</b>,
    <b>Claude Code</b> and <b>Cursor</b>, or similar.
  </p>
  <p class="qz-quiet"><small>Tip: send it as the first message, then refine with follow-ups.</small></p></div>`;
