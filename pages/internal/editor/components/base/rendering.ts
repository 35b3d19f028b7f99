import type { Box } from '#common/utils/geometry.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

export interface RenderOptions {
  readonly style: string;
  /** Empty for the one that the service takes by itself. */
  readonly model: string;
  readonly prompt: string;
  /** Which of the `renderViews`; "plan" for all of it. */
  readonly roomId?: string;
  /** Whether the names that stand in it are in the snapshot. */
  readonly showLabels?: boolean;
}

/** A request of the render dialog, with a picture of the component. */
export interface RenderRequest extends RenderOptions {
  readonly snapshotUrl: string;
  readonly snapshotWidth: number;
  readonly snapshotHeight: number;
}

/** The outcome of a rendering. Without a picture it says why. */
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

/** The texts of the render dialog that a kind replaces. */
export interface RenderCopy {
  readonly source?: string;
  readonly wait?: string;
  readonly hint?: string;
  readonly placeholder?: string;
  readonly busy?: string;
  readonly warn?: string;
  /** The caption of a picture that comes without one. */
  readonly pill?: string;
  /** The most characters of the prompt. */
  readonly longest?: number;
  /** Stands in the place of a snapshot that could not be made. */
  readonly missing?: string;
  /** Why there is no picture: nothing to start from, no answer, or an address without one. */
  readonly early?: string;
  readonly failed?: string;
  readonly unloaded?: string;
  readonly styles?: readonly RenderStyle[];
}

/** A part that can be pictured by itself. */
export interface RenderView {
  readonly id: string;
  readonly title: string;
}

/** A component of which the AI makes a finished picture. */
export interface Renderable extends QZ_Component {
  readonly renderCopy?: RenderCopy;
  /** The options of the last request. */
  readonly lastRenderOpts?: RenderOptions | undefined;
  /** What of it is pictured. */
  getClipRect(): Box;
  /** All of it can be pictured, or one of these from the inside. */
  readonly renderViews?: readonly RenderView[];
  /** What the AI sees, where that is not what stands on the board. Rejects with a sentence for the user. */
  drawSnapshot?(showLabels: boolean): Promise<Blob>;
  startRender(request: RenderRequest, signal?: AbortSignal): Promise<RenderMessage>;
}

/** Asks for the picture, as a component of this type. `told` is what the picture has to keep. */
export async function askForRendering(
  { style, model, prompt, ...more }: RenderRequest,
  type: string,
  told: object,
  signal?: AbortSignal,
): Promise<Partial<AIAnswer>> {
  const data = { renderRequest: true, prompt, ...told, ...more, renderStyle: style, renderModel: model };
  return (await qz_main.rtc?.generateAIComp(data, guidGenerator(), type, signal)) ?? {};
}

export const usualFailure = 'The image could not be generated. Please try again.';

/** Reads an answer whose picture lies in the field of this name. */
export function renderMessage({ data = {}, error }: Partial<AIAnswer>, field: string, failed = usualFailure): RenderMessage {
  const text = (name: string) => String(data[name] ?? '');
  const imageUrl = text(field);
  return {
    cmd: 'rendered',
    imageUrl,
    imageID: text('renderImageID'),
    caption: text('renderCaption'),
    referenced: data.renderReferenced !== false,
    credits: availableCreditsText(),
    ...(!imageUrl && { error: String(data.error || error || failed) }),
  };
}

/** Tells how many AI credits are left; empty where answers are not counted. */
export function availableCreditsText(): string {
  const { totalCredits = 0, availableCredits = 0 } = globalThis.qz_main?.rtc?.aiCredits ?? {};
  return totalCredits > 0 ? `${availableCredits} AI credits left` : '';
}

/** Whether only the place of a component has changed, so that its content needs no new size. */
export const areOfPlace = (changed: ReadonlySet<string>): boolean =>
  [...changed].every((name) => /^(ecoordinates|eangle|GROUPID|transformLock)$/.test(name));
