import { noModelFor } from '#contract/ai/missing-models.ts';
import { Refusal } from '../../Refusal.ts';
import { isOfServer, refusalForPictures } from '../model/problems.ts';
import { type EnvironmentSettings, listModels } from '../model/servers.ts';

export interface DrawRequest {
  readonly words: string;
  /** One that is to be changed, or drawings of those who are in it. */
  readonly pictures?: readonly Uint8Array[];
  /** One that the server lists; without it that of the settings, else the first. */
  readonly model?: string | undefined;
  readonly signal: AbortSignal;
}

export interface PictureBytes {
  readonly content: Uint8Array;
  readonly type: string;
}

/** Reaches the server that draws pictures, for all that has one drawn. What goes wrong is a `Refusal` with a sentence for the user. */
export class Pictures {
  constructor(private readonly settings: EnvironmentSettings = process.env) {}

  get isThere(): boolean {
    const { QZ_AI_PICTURES: address } = this.settings;
    return Boolean(address) && address !== 'off';
  }

  /** Refuses where no server is set. */
  require(): string {
    const { QZ_AI_PICTURES: address = '' } = this.settings;
    if (!this.isThere) throw new Refusal(noModelFor('pictures'));
    return address.replace(/\/+$/, '');
  }

  async draw({ words, pictures = [], model, signal }: DrawRequest): Promise<PictureBytes> {
    const { QZ_AI_PICTURES_MODEL: usual, QZ_AI_PICTURES_KEY: apiKey } = this.settings;
    const baseURL = this.require();
    const models = (await listModels(baseURL, AbortSignal.any([signal, AbortSignal.timeout(10_000)]), apiKey)) ?? [];
    signal.throwIfAborted();
    const name = (model && models.includes(model) ? model : usual) || models[0] || '';
    const [{ createOpenAICompatible }, { generateImage }] = await Promise.all([import('@ai-sdk/openai-compatible'), import('ai')]);
    try {
      const { image } = await generateImage({
        model: createOpenAICompatible({ name: 'pictures', baseURL, apiKey }).imageModel(name),
        prompt: pictures.length > 0 ? { text: words, images: [...pictures] } : words,
        abortSignal: signal,
        maxRetries: 1,
      });
      return { content: image.uint8Array, type: image.mediaType };
    } catch (error) {
      if (signal.aborted || !isOfServer(error)) throw error;
      throw refusalForPictures(error, pictures.length > 0);
    }
  }
}
