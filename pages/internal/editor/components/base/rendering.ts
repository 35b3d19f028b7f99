import type { AIAnswer } from '../../../../../contract/ai/requests.ts';
import type { Box } from '../../../common/utils/geometry.ts';
import { guidGenerator } from '../../../common/utils/ids.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

export interface RenderOptions {
  readonly style: string;
  /** Empty for the one that the service takes by itself. */
  readonly model: string;
  readonly prompt: string;
}

/** What the dialog asks for, with the picture of what is there. */
export interface RenderRequest extends RenderOptions {
  readonly snapshotUrl: string;
  readonly snapshotWidth: number;
  readonly snapshotHeight: number;
}

/** What came of it. Without a picture it says why. */
export interface RenderMessage {
  readonly cmd: 'rendered';
  readonly imageUrl: string;
  readonly imageID: string;
  readonly caption: string;
  /** Whether the AI has looked at the snapshot. */
  readonly referenced: boolean;
  readonly credits: string;
  readonly error?: string;
}

export interface RenderStyle {
  readonly id: string;
  readonly title: string;
  readonly desc?: string;
}

/** What a kind says otherwise in the dialog. */
export interface RenderCopy {
  readonly source?: string;
  readonly wait?: string;
  readonly hint?: string;
  readonly placeholder?: string;
  readonly busy?: string;
  readonly warn?: string;
  /** The caption of a picture that comes without one. */
  readonly pill?: string;
  readonly styles?: readonly RenderStyle[];
}

/** A component of which the AI makes a finished picture. */
export interface Renderable extends QZ_Component {
  readonly renderCopy?: RenderCopy;
  /** Of the last request. */
  readonly lastRenderOpts?: RenderOptions | undefined;
  /** What of it is pictured. */
  getClipRect(): Box;
  startRender(request: RenderRequest, signal?: AbortSignal): Promise<RenderMessage>;
}

/** Asks for the picture, as a component of this type. `told` is what the picture has to keep. */
export async function askForRendering(
  { style, model, prompt, ...snapshot }: RenderRequest,
  type: string,
  told: object,
  signal?: AbortSignal,
): Promise<Partial<AIAnswer>> {
  const data = { renderRequest: true, prompt, ...told, ...snapshot, renderStyle: style, renderModel: model };
  return (await qz_main.rtc?.generateAIComp(data, guidGenerator(), type, signal)) ?? {};
}

/** Reads an answer whose picture lies in the field of this name. */
export function renderMessage({ data = {}, error }: Partial<AIAnswer>, field: string): RenderMessage {
  const text = (name: string) => String(data[name] ?? '');
  const imageUrl = text(field);
  return {
    ...{ cmd: 'rendered', imageUrl, imageID: text('renderImageID'), caption: text('renderCaption') },
    ...{ referenced: data.renderReferenced !== false, credits: availableCreditsText() },
    ...(!imageUrl && { error: String(data.error || error || 'The image could not be generated. Please try again.') }),
  };
}

/** Empty where answers are not counted. */
function availableCreditsText(): string {
  const { totalCredits = 0, availableCredits = 0 } = globalThis.qz_main?.rtc?.aiCredits ?? {};
  return totalCredits > 0 ? `${availableCredits} AI credits left` : '';
}
