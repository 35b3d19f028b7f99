/*
 * Builds the property controls for what is heard in a video: one section for a single scene, one
 * for the whole video. No state is kept here. Values are read from the document and from the
 * studio, and go back as `setScene` or `setVideo` changes or as calls to the studio, which also
 * tells what is being read, written or composed. Both sections return an empty list when a local
 * file has nothing to show, and leave out the controls that make something new there.
 */
import { html, nothing } from 'lit';
import { type ChoiceOptions, dropDown, type Property, slider, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { type CAPTION_STYLES, type DesignPage, type Music, type VideoSettings, VOICES } from '#contract/powerups/design.ts';
import { sceneDur } from '#contract/powerups/video.ts';
import { labelledControl, wideButton } from '../../design/properties/shapes.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import { voFit } from '../motion/sound.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { spokenLine } from './Studio.ts';

const wide = { width: 'wide' } as const;

const note = (text: string) => html`<p class="qz-quiet is-wide video-note">${text}</p>`;

/** What is said over a scene. In a local file nothing can be read aloud, but what was read before still plays. */
export function voiceSection(video: QZ_VideoMaker_ID, scene: DesignPage): TitledSection[] {
  const { studio } = video;
  const { id, vo } = scene;
  const isLocal = qz_main.FILEMODE === true;
  if (!vo && isLocal) return [];
  const write = (text: string) => studio.write(id, text);
  const preview = (text: string) => studio.type(id, text);
  // Returns a handler instead of acting at once, so that buttons can be given `change(…)`
  // directly. An explicit `vo: undefined` is a field of the change too, which is how the voice is
  // removed.
  const change = (fields: { dur?: number; vo?: undefined }) => () => video.changeVideo('setScene', { id, ...fields });
  // Text still being typed goes before the stored one, but only if it belongs to this scene.
  // Buttons and notes therefore follow the typing before anything is written to the document.
  const line = studio.typed?.id === id ? studio.typed.text : (vo?.text ?? '');
  const isRead = vo?.src !== undefined;
  // Compares with the line that was read, not with the stored text, so typing the old words again
  // makes the recording current again.
  const isStale = isRead && spokenLine(vo) !== line;
  const needed = voFit(scene);
  // The tolerance keeps tiny differences from counting: a need of 5.04 s fits a scene of 5 s, one
  // of 5.1 s does not and brings up the button that sets the duration to `needed`.
  const fits = needed <= sceneDur(scene) + 0.05;
  const isReading = studio.reading.has(id);
  const told = isStale ? 'The script changed since it was read.' : `Read in ${vo?.dur ?? 0} s${fits ? '.' : ', longer than the scene.'}`;
  const controls = [
    textArea(
      'Voiceover',
      { value: vo?.text ?? '', write, preview },
      { rows: 3, maxLength: 600, isBare: true, placeholder: 'What the narrator says over this scene', ...wide },
    ),
    isReading ? html`<div class="is-wide">${busyLine('Reading it…')}</div>` : isRead ? note(told) : nothing,
    line && !isReading && !isLocal
      ? wideButton(isStale ? 'Read it again' : isRead ? 'Read again' : 'Read it', () => studio.readScene(id))
      : nothing,
    isRead && !fits ? wideButton('Fit the scene to it', change({ dur: needed })) : nothing,
    vo ? wideButton('Remove', change({ vo: undefined })) : nothing,
  ];
  return [['voice', 'Voiceover', controls]];
}

/** Voice, captions and music of the whole video. A local file has no server that could make any. */
export function soundSection(video: QZ_VideoMaker_ID): TitledSection[] {
  const { pages = [], video: settings = { fps: 30 } } = video.document ?? {};
  const isSpoken = pages.some(({ vo }) => vo?.src);
  const isLocal = qz_main.FILEMODE === true;
  // A local file keeps the section as long as there is a recorded voice or music whose volume can
  // still be set.
  if (isLocal && !isSpoken && !settings.music) return [];
  const controls = [
    isLocal ? nothing : narrator(video, settings),
    isSpoken ? spoken(video, settings) : nothing,
    settings.music ? musicControls(video, settings.music) : isLocal ? nothing : newMusic(video),
  ];
  return [['sound', 'Sound for the whole video', controls]];
}

/** A field of the settings, as a control takes it. */
const field = <Value>(
  video: QZ_VideoMaker_ID,
  value: Value,
  make: (value: Value) => Partial<Record<keyof VideoSettings, unknown>>,
): Property<Value> => ({
  value,
  // Preview and final write build their fields with the same `make`, so what is kept has the shape
  // of what was previewed.
  write: (next) => void video.changeVideo('setVideo', make(next)),
  preview: (next) => video.previewVideo('setVideo', make(next)),
});

type VoiceId = (typeof VOICES)[number];

const voices = Object.fromEntries(VOICES.map((id) => [id, id.charAt(0).toUpperCase() + id.slice(1)])) as Record<VoiceId, string>;

function narrator(video: QZ_VideoMaker_ID, { voice }: VideoSettings): unknown {
  const { studio, document } = video;
  const { isWriting, reading } = studio;
  // Text is enough here, whereas `soundSection` asks for a recording: lines that were never read
  // are what the button is for.
  const hasLines = document?.pages.some(({ vo }) => vo?.text);
  // The order of the spread matters: 1 is only the volume for a voice that has none, stored fields
  // override it, and the chosen id comes last so that it beats the stored one.
  const id = field(video, (voice?.id ?? VOICES[0]) as VoiceId, (id) => ({ voice: { vol: 1, ...voice, id } }));
  // Reading a single scene leaves the button for all of them in place, as its size of 1 is below
  // 2. From two scenes on the busy line takes over.
  return [
    labelledControl('Voice', dropDown('Voice', id, voices, wide)),
    isWriting
      ? html`<div class="is-wide">${busyLine('Writing the script…')}</div>`
      : wideButton('Write the script with AI', () => studio.writeScript()),
    reading.size > 1 ? html`<div class="is-wide">${busyLine('Reading the scenes…')}</div>` : nothing,
    hasLines && reading.size < 2 ? wideButton('Read all scenes', () => studio.readAll()) : nothing,
  ];
}

const captionLooks: ChoiceOptions<(typeof CAPTION_STYLES)[number]> = {
  band: 'Dark band',
  highlight: 'Word highlight',
  pop: 'Big bold words',
};

function spoken(video: QZ_VideoMaker_ID, { voice, captions, capStyle = 'band' }: VideoSettings): unknown {
  const volume = field(video, voice?.vol ?? 1, (vol) => ({ voice: { ...voice, vol } }));
  const look = field(video, capStyle as keyof typeof captionLooks, (look) => ({ capStyle: look }));
  const isOn = field(video, captions === true, (isOn) => ({ captions: isOn }));
  return [
    slider('Volume', volume, { step: 0.05 }),
    switchBox('Captions', isOn, wide),
    captions ? labelledControl('Caption look', dropDown('Caption look', look, captionLooks, wide)) : nothing,
  ];
}

/**
 * The settings hold music as one object, so each control sends a full copy with its one field
 * replaced. Sending `vol` alone would lose the name and the rest.
 */
function musicControls(video: QZ_VideoMaker_ID, music: Music): unknown {
  return [
    labelledControl('Music', html`<span class="qz-clip">${music.name ?? 'Music'}</span>`),
    slider(
      'Volume',
      field(video, music.vol, (vol) => ({ music: { ...music, vol } })),
      { step: 0.05 },
    ),
    switchBox(
      'Under voice',
      field(video, music.duck, (duck) => ({ music: { ...music, duck } })),
      wide,
    ),
    qz_main.FILEMODE ? nothing : newMusic(video),
    wideButton('Remove music', () => video.changeVideo('setVideo', { music: undefined })),
  ];
}

function newMusic({ studio, document }: QZ_VideoMaker_ID): unknown {
  const { wish, isComposing } = studio;
  // The wish lives in the studio and not in the document, so preview and write can be the same
  // call.
  const write = (words: string) => studio.wishFor(words);
  return [
    textField(
      document?.video?.music ? 'Other music' : 'Music',
      { value: wish, write, preview: write },
      { placeholder: 'A calm guitar', maxLength: 300, ...wide },
    ),
    isComposing
      ? html`<div class="is-wide">${busyLine('Making the music…')}</div>`
      : wish.trim()
        ? wideButton('Make it with AI', () => studio.makeMusic(wish))
        : nothing,
    wideButton('Music from a file…', () => studio.pickMusic()),
  ];
}
