import { request as askPlain } from 'node:http';
import { request as askSecure } from 'node:https';
import { buffer } from 'node:stream/consumers';
import { noModelFor } from '#contract/ai/missing-models.ts';
import { Refusal } from '../../Refusal.ts';
import { ModelRefusal } from '../model/problems.ts';
import type { EnvironmentSettings } from '../model/servers.ts';

/** A setting may name several models, of which the first is taken unless somebody chooses, or several voices. */
export const namesInSetting = (names = ''): string[] => names.split(',').flatMap((name) => name.trim() || []);

/** What each kind of file is called, and the setting that names its model. */
const kinds = {
  voice: { plural: 'voices', setting: 'QZ_AI_VOICE_MODEL' },
  sound: { plural: 'sounds', setting: 'QZ_AI_SOUND_MODEL' },
  video: { plural: 'videos', setting: 'QZ_AI_VIDEO_MODEL' },
  model: { plural: '3D models', setting: 'QZ_AI_3D_MODEL' },
} as const;

export type MediaServerKind = keyof typeof kinds;

export interface MediaRequest {
  readonly words: string;
  /** What a 3D model is made of, or a video begins with. */
  readonly picture?: Uint8Array | undefined;
  /** The voice that reads aloud, by the name that the server has for it. */
  readonly voice?: string | undefined;
  /** How long a sound is to be. */
  readonly seconds?: number | undefined;
  /** The size of a video. */
  readonly size?: { readonly width: number; readonly height: number };
  /** One of those that are set up. */
  readonly model?: unknown;
  readonly signal: AbortSignal;
}

/** The longest time that a file may take, in milliseconds; minutes are usual. */
const longest = 30 * 60_000;

/** Reaches the server that makes voices, sounds, videos and 3D models. What goes wrong is a `Refusal` with a sentence for the user. */
export class Media {
  constructor(private readonly settings: EnvironmentSettings = process.env) {}

  /** Refuses where no such model is set up. */
  require(kind: MediaServerKind, wanted?: unknown): { address: string; model: string } {
    const { plural, setting } = kinds[kind];
    const { QZ_AI_MEDIA: address = '', [setting]: names } = this.settings;
    const models = namesInSetting(names);
    const model = models.find((name) => name === wanted) ?? models[0];
    if (!address || address === 'off' || !model) throw new Refusal(noModelFor(plural));
    return { address: address.replace(/\/+$/, '').replace(/\/v1$/, ''), model };
  }

  /** Why there is none of these; nothing where there is. */
  lackOf(kind: MediaServerKind): string | undefined {
    try {
      this.require(kind);
      return undefined;
    } catch (error) {
      return (error as Error).message;
    }
  }

  async make(
    kind: MediaServerKind,
    { words, picture, voice, seconds, size = { width: 848, height: 480 }, model: chosen, signal }: MediaRequest,
  ): Promise<Uint8Array> {
    const { address, model } = this.require(kind, chosen);
    const ask = (path: string, body: object) =>
      this.ask(`${address}${path}`, body, AbortSignal.any([signal, AbortSignal.timeout(longest)]));
    if (kind === 'voice') return ask('/v1/audio/speech', { model, input: words, voice });
    if (kind === 'sound') return ask('/v1/sound-generation', { model_id: model, text: words, duration_seconds: seconds });
    const wanted = { model, response_format: 'b64_json' };
    const given = picture && Buffer.from(picture).toString('base64');
    const answer =
      kind === 'video'
        ? await ask('/video', { ...wanted, prompt: words, start_image: given, ...size })
        : await ask('/3d/generations', { ...wanted, image: given ?? '' });
    return contentOf(answer);
  }

  /** `fetch` gives up when a server says nothing for five minutes. */
  private async ask(address: string, body: object, signal: AbortSignal): Promise<Buffer> {
    const { QZ_AI_MEDIA_KEY: key } = this.settings;
    const headers = { 'Content-Type': 'application/json', ...(key && { Authorization: `Bearer ${key}` }) };
    const send = address.startsWith('https:') ? askSecure : askPlain;
    try {
      const { status, content } = await new Promise<{ status: number; content: Buffer }>((resolve, reject) => {
        const request = send(address, { method: 'POST', headers, signal }, (response) => {
          buffer(response).then((content) => resolve({ status: response.statusCode ?? 0, content }), reject);
        });
        request.on('error', reject).end(JSON.stringify(body));
      });
      if (status === 200 && content.length > 0) return content;
    } catch (error) {
      if (signal.aborted && !(signal.reason instanceof DOMException && signal.reason.name === 'TimeoutError')) throw error;
    }
    throw new ModelRefusal('silent');
  }
}

function contentOf(answer: Buffer): Uint8Array {
  try {
    const content = Buffer.from(JSON.parse(answer.toString()).data[0].b64_json, 'base64');
    if (content.length > 0) return content;
  } catch {
    // Anything else is no file.
  }
  throw new ModelRefusal('unusable');
}
