import { problemText, tellProblem } from '#common/problems.ts';
import { requireAI } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { tellsOfNoModel } from '#contract/ai/missing-models.ts';
import type { Narration } from '#contract/ai/narration.ts';
import { clamp } from '#contract/clamp.ts';
import { type DesignPage, VOICES, type Voice } from '#contract/powerups/design.ts';
import { sceneDur } from '#contract/powerups/video.ts';
import type { OneStep } from '#editor/model/undo/OneStep.ts';
import { editLater } from '../edit-later.ts';
import { pickFile } from '../pick-file.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { audioFor } from '../Sounds.ts';
import { sceneInWords } from '../scene-in-words.ts';
import { makeMusic, makeVoice, soundAddress } from './made-media.ts';

/** How many scenes are read at a time. */
const readers = 2;
/** In seconds: models for music make short pieces, which begin anew until the video ends. */
const longestPiece = 60;

/** What each recording says. A scene forgets it as soon as other words are written, and these may be taken back. */
const saidIn = new Map<string, string>();

/** The line that was read aloud for a voice. A window that has not seen it before it was changed takes the words of the captions. */
export function spokenLine({ src = '', said, words }: Partial<Voice>): string | undefined {
  if (src && said) saidIn.set(src, said);
  return saidIn.get(src) ?? words?.map(([, , word]) => word).join(' ');
}

/** The voice of a line stays beside other words, and belongs to it again once the old ones are back. */
const withWords = (text: string, vo: Partial<Voice> = {}) => ({ ...vo, text: text.trim(), said: spokenLine(vo) });

/** What a video has to be heard: this window has its lines written and read aloud, and its music made. Others hear what comes of it. */
export class Studio {
  /** The scenes that are being read. */
  readonly reading = new Set<string>();
  isComposing = false;
  isWriting = false;
  /** What the music is to sound like, until it is made. */
  wish = '';
  /** A line while somebody writes it. */
  typed: { readonly id: string; readonly text: string } | undefined;

  constructor(private readonly video: QZ_VideoMaker_ID) {}

  type(id: string, text: string): void {
    this.typed = { id, text: text.trim() };
    this.video.stage?.redraw();
  }

  write(id: string, text: string): void {
    this.typed = undefined;
    const vo = this.video.document?.pages.find((scene) => scene.id === id)?.vo;
    this.video.changeVideo('setScene', { id, vo: withWords(text, vo) });
  }

  wishFor(words: string): void {
    this.wish = words;
    this.video.stage?.redraw();
  }

  // What is said

  /** Has the line of a scene read aloud. Answers whether it was. */
  async readScene(id: string): Promise<boolean> {
    return this.read(id).catch((error) => {
      tellProblem(error);
      return false;
    });
  }

  /** Has all lines read that are new, or were changed since. */
  async readAll(): Promise<void> {
    if (this.unread.length === 0) display_ActionIndicator('Every scene is already read.');
    else await this.readEach();
  }

  /** Reads the lines of a video that the AI has written, and makes its music. One undo takes all of it back together. */
  async followGeneration(step: OneStep, music: string): Promise<void> {
    await Promise.all([this.readEach(step, tellOfSilence), music && this.compose(music, step).catch(tellOfSilence)]);
  }

  private get unread(): readonly DesignPage[] {
    return this.video.document?.pages.filter(({ vo }) => vo?.text && (!vo.src || vo.said !== vo.text)) ?? [];
  }

  /** The same problem is told once. What the user has ended ends all of it. */
  private async readEach(step?: OneStep, tell = tellProblem): Promise<void> {
    const left = this.unread.map(({ id }) => id);
    const told = new Set<string>();
    const reader = async () => {
      for (let id = left.shift(); id; id = left.shift()) {
        // Somebody else may have had it read meanwhile.
        if (!this.unread.some((scene) => scene.id === id)) continue;
        await this.read(id, step).catch((error) => {
          if (Object(error).name === 'AbortError') left.length = 0;
          else if (!told.has(problemText(error))) tell(error);
          told.add(problemText(error));
        });
      }
    };
    await Promise.all(Array.from({ length: readers }, reader));
  }

  private async read(id: string, step?: OneStep): Promise<boolean> {
    const { reading, video } = this;
    const line = video.document?.pages.find((scene) => scene.id === id)?.vo?.text;
    if (!line || reading.has(id) || video.isReadonly) return false;
    reading.add(id);
    this.redraw();
    try {
      const voice = VOICES.find((each) => each === video.document?.video?.voice?.id);
      const made = await makeVoice({ prompt: line, ...(voice && { voice }) });
      this.edit(() => video.changeVideo('setVoice', { id, ...made }), step);
      return true;
    } finally {
      reading.delete(id);
      this.redraw();
    }
  }

  /** Has the AI write what the narrator says, for the scenes without a line, or else for all. */
  async writeScript(): Promise<void> {
    const { video, isWriting } = this;
    const { document } = video;
    if (isWriting || video.isReadonly || !document || !qz_main.rtc || !requireAI()) return;
    const { pages } = document;
    const silent = pages.filter(({ vo }) => !vo?.text);
    const wanted = silent.length > 0 ? silent : pages;
    this.isWriting = true;
    this.redraw();
    try {
      const lines = await writeLines(video, wanted);
      const write = () => {
        for (const { id, text } of lines) {
          const vo = video.document?.pages.find((scene) => scene.id === id)?.vo;
          // A user who has written a line meanwhile keeps that.
          if ((vo?.text ?? '') === (pages.find((scene) => scene.id === id)?.vo?.text ?? ''))
            video.changeVideo('setScene', { id, vo: withWords(text, vo) });
        }
      };
      editLater(video, write);
    } catch (error) {
      tellProblem(error);
    } finally {
      this.isWriting = false;
      this.redraw();
    }
  }

  // Music

  /** Has it made from words. */
  async makeMusic(words: string): Promise<void> {
    await this.compose(words).catch(tellProblem);
  }

  private async compose(words: string, step?: OneStep): Promise<void> {
    const prompt = words.trim().slice(0, 300);
    if (!prompt || this.isComposing || this.video.isReadonly) return;
    this.isComposing = true;
    this.redraw();
    try {
      const seconds = clamp(Math.ceil(this.video.player.total), 5, longestPiece);
      this.useMusic({ ...(await makeMusic({ prompt, seconds })), name: prompt, prompt }, step);
      if (this.wish.trim().startsWith(prompt)) this.wish = '';
    } finally {
      this.isComposing = false;
      this.redraw();
    }
  }

  /** Lets the user choose a file of the project. */
  async pickMusic(): Promise<void> {
    const file = await pickFile(this.video, 'Choose music', 'audio');
    if (file) await this.useMusicFile({ src: soundAddress(file.id), name: file.name });
  }

  /** One of the service or of the web. */
  async useMusicFile({ src, name }: { readonly src: unknown; readonly name?: string }): Promise<void> {
    if (typeof src !== 'string' || !/^(https:\/\/|\/(?!\/))/i.test(src)) return;
    const dur = await lengthOf(src).catch(() => undefined);
    if (dur === undefined) display_ActionIndicator("That sound file couldn't be played.");
    else this.useMusic({ src, dur, name: name || 'Music' });
  }

  /** Sets new music, as loud as the one before it. */
  private useMusic(music: { src: string; dur: number; name: string; prompt?: string }, step?: OneStep): void {
    const { vol = 0.5, duck = true } = this.video.document?.video?.music ?? {};
    this.edit(() => this.video.changeVideo('setVideo', { music: { ...music, vol, duck } }), step);
  }

  private edit(change: () => unknown, step?: OneStep): void {
    editLater(this.video, change, step);
  }

  private redraw(): void {
    this.video.redraw();
    this.video.stage?.redraw();
  }
}

/** Why a video that the AI has written is not heard. A user without a server for that is told when they ask for voices or music. */
function tellOfSilence(error: unknown): void {
  if (!tellsOfNoModel(problemText(error))) tellProblem(error);
}

/** In seconds, how long a word takes to be said. */
const wordTime = 0.42;

async function writeLines(video: QZ_VideoMaker_ID, wanted: readonly DesignPage[]): Promise<{ id: string; text: string }[]> {
  const { rtc } = qz_main;
  const { pages = [] } = video.document ?? {};
  const told = pages.map((scene, index) => {
    const room = Math.max(3, Math.floor((sceneDur(scene) - 0.4) / wordTime));
    const [name, ...words] = sceneInWords(scene, index);
    return [`${name}, up to ${room} words`, ...words].join(' | ');
  });
  const numbers = wanted.map((scene) => pages.indexOf(scene) + 1);
  const prompt = `Write the ${numbers.length > 1 ? 'lines for scenes' : 'line for scene'} ${numbers.join(', ')}`;
  const content = [`Title: ${video.getFrameTitle()}`, ...told].join('\n');
  rtc?.checkCredits();
  const { data } = (await rtc?.askAI('aitool', { aitype: 'genvideoscript', data: { prompt, content } }, 'aitool:genvideoscript')) ?? {};
  const lines = (data?.generatedscript ?? []) as Narration['lines'];
  return lines.flatMap(({ scene, say }) => {
    const id = numbers.includes(scene) && pages[scene - 1]?.id;
    return id ? { id, text: say.trim() } : [];
  });
}

/** In seconds; 0 for a sound that does not tell. */
function lengthOf(stored: string): Promise<number> {
  const audio = audioFor(stored, 'metadata');
  return new Promise((resolve, reject) => {
    audio.onloadedmetadata = () => resolve(Number.isFinite(audio.duration) ? audio.duration : 0);
    audio.onerror = () => reject(new Error(`Could not load ${audio.src}`));
  });
}
