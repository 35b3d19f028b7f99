/*
 * Chooses the property sections for a video and binds their controls to its document. With nothing
 * selected, they edit the scene that shows, by 'setScene' with its id, and the voice and music
 * follow. With a selection, they edit its elements through a SelectionPart, which takes a function
 * that reads a value and one that turns a new value into a patch. Patches carry the whole nested
 * object, such as trans, cam or anim, with one key changed, so its other settings stay.
 */
import { html, nothing } from 'lit';
import { type ChoiceOptions, colorBox, dropDown, numberBox, type Property, slider } from '#common/widgets/controls.ts';
import { type Anim, type CameraMove, type DesignElement, type DesignPage, docColors, type Transition } from '#contract/powerups/design.ts';
import { hasRecording, sceneDur } from '#contract/powerups/video.ts';
import { SelectionPart } from '../design/properties/SelectionPart.ts';
import { labelledControl, wideButton } from '../design/properties/shapes.ts';
import type { TitledSection } from '../stage/Sections.ts';
import { EASES, EMPHASES, ENTRANCES, EXITS, MOVES, TEXT_ENTRANCES, TRANSITIONS } from './effects.ts';
import type { QZ_VideoMaker_ID } from './QZ_VideoMaker_ID.ts';
import { recordingSections } from './recordings/recording-sections.ts';
import { soundSection, voiceSection } from './studio/sound-sections.ts';
import { sceneButtons } from './tools.ts';

const wide = { width: 'wide' } as const;
const seconds = { unit: 's', step: 0.1 } as const;
/**
 * In seconds, the shortest transition and the shortest animation that can be entered.
 */
const least = 0.1;

/** What a video has in the properties above what designs have: of what is selected, or else of the scene and its sound. */
export function videoSections(video: QZ_VideoMaker_ID, selected: readonly DesignElement[]): TitledSection[] {
  const { page: scene, stage } = video;
  // The second element is taken just to tell a single selection from a larger one: the sections of
  // a recording need exactly one clip.
  const [only, other] = selected;
  if (!scene || !stage) return [];
  if (!only) return [['scene', 'Scene', sceneControls(video, scene)], ...voiceSection(video, scene), ...soundSection(video)];
  const part = new SelectionPart(stage, selected);
  return [
    ...(only.type === 'clip' && !other ? recordingSections(video, part as never) : []),
    ['motion', 'Animation', motionControls(video, scene, part)],
  ];
}

/** A field of the scene that shows, as a control takes it. */
function fieldOf<Value>(
  video: QZ_VideoMaker_ID,
  value: Value,
  make: (value: Value) => Partial<Record<'dur' | 'trans' | 'cam' | 'vo', unknown>>,
): Property<Value> {
  // Taken when the control is built, so a value that is written late still goes to the scene it
  // was shown for, even if another one shows by then.
  const id = video.page?.id;
  return {
    value,
    // Writing and previewing pass the same change, so what is previewed is what gets stored.
    write: (next) => void video.changeVideo('setScene', { id, ...make(next) }),
    preview: (next) => video.previewVideo('setScene', { id, ...make(next) }),
  };
}

function sceneControls(video: QZ_VideoMaker_ID, scene: DesignPage): unknown[] {
  // No scene comes before the first, so it is offered no transition, even if it has one stored.
  const isFirst = video.document?.pages[0]?.id === scene.id;
  const { trans = { fx: 'none', dur: 0.5 }, cam } = scene;
  // A scene without a transition starts from the defaults above: choosing an effect there also
  // stores the length of 0.5 s. Choosing 'none' later keeps the length and colour for the next
  // choice.
  const transition = <Key extends keyof Transition>(key: Key, initial: NonNullable<Transition[Key]>) =>
    fieldOf(video, trans[key] ?? initial, (value) => ({ trans: { ...trans, [key]: value } }));
  // Another move keeps the strength of the one before. 'none' drops the whole cam, and the
  // strength with it.
  const camera = fieldOf<CameraMove['fx'] | 'none'>(video, cam?.fx ?? 'none', (fx) => ({
    cam: fx === 'none' ? undefined : { ...cam, fx },
  }));
  return [
    numberBox(
      'Length',
      fieldOf(video, sceneDur(scene), (dur) => ({ dur })),
      { ...seconds, min: 0.5, max: 120, icon: 'clock', ...wide },
    ),
    isFirst
      ? nothing
      : labelledControl(
          'Transition',
          dropDown('Transition', transition('fx', 'none') as Property<keyof typeof TRANSITIONS>, TRANSITIONS, wide),
        ),
    isFirst || trans.fx === 'none'
      ? nothing
      : numberBox('Length of the transition', transition('dur', 0.5), { ...seconds, min: least, max: 2, icon: 'transition-right' }),
    !isFirst && trans.fx === 'blocks'
      ? colorBox('Colour of the transition', transition('color', '#1c7ce2'), { palette: docColors(scene) })
      : nothing,
    // A recording moves by its own zooms.
    hasRecording(scene)
      ? nothing
      : [
          labelledControl('Camera', dropDown('Camera', camera, MOVES, wide)),
          cam
            ? slider(
                'Strength',
                fieldOf(video, cam.amt || 1, (amt) => ({ cam: { ...cam, amt } })),
                { min: 0.2, max: 2, step: 0.1 },
              )
            : nothing,
        ],
    scene.els.length > 0
      ? [
          wideButton('Animate everything', () => video.changeVideo('autoAnimate', {}), 'wand'),
          wideButton('Play the scene', () => video.playScene(), 'player-play'),
        ]
      : nothing,
    sceneButtons(video),
  ];
}

/** Lists are kept: one that is another object is filled anew. */
const allEntrances: ChoiceOptions<string> = { ...ENTRANCES, ...TEXT_ENTRANCES };

/**
 * The three that are used below are in, emph and out.
 */
type Phase = keyof Anim;

/** How things come in, move while they are there, and leave. */
function motionControls(video: QZ_VideoMaker_ID, scene: DesignPage, part: SelectionPart): unknown[] {
  const { elements, ids } = part;
  // The selection has at least one element here, as videoSections returns earlier without one. So
  // this is not true of an empty list.
  const areTexts = elements.every(({ type }) => type === 'text');
  const isLast = video.document?.pages.at(-1)?.id === scene.id;
  // Undefined after the last scene, and then the note about its transition is left out.
  const next = video.document?.pages[video.document.page + 1];
  // Another effect keeps the timing: { fx: A, dur: 1 } becomes { fx: B, dur: 1 }. 'none' removes
  // the phase with its timing, so an effect chosen after that starts from the defaults.
  const effect = (phase: Phase) =>
    part.property(
      ({ anim }) => anim?.[phase]?.fx ?? 'none',
      (fx, { anim }) => ({ anim: { ...anim, [phase]: fx === 'none' ? undefined : { ...anim?.[phase], fx } } }),
    );
  // An element without this phase gets an empty patch, as a setting without an effect would mean
  // nothing. If one of two elements has an entrance, a new start changes that one alone.
  const inner = <Value>(phase: Phase, name: string, initial: Value) =>
    part.property(
      ({ anim }) => (Reflect.get(anim?.[phase] ?? {}, name) ?? initial) as Value,
      (value, { anim }) => (anim?.[phase] ? { anim: { ...anim, [phase]: { ...anim[phase], [name]: value } } } : {}),
    );
  // One element with the phase is enough to show its controls. Given an fx, it must have that very
  // effect, as for the number that 'count' starts from.
  const has = (phase: Phase, fx?: string) => elements.some(({ anim }) => anim?.[phase] && (!fx || anim[phase].fx === fx));
  const length = (phase: Phase, label: string) =>
    numberBox(label, inner(phase, 'dur', 0.6), { ...seconds, min: least, max: 10, icon: 'clock' });
  const ease = (phase: Phase, label: string) => dropDown(label, inner<keyof typeof EASES>(phase, 'ease', 'smooth'), EASES, wide);
  // Entrances for text are offered when everything selected is text. They are offered too when
  // some element already has one, as its current choice would otherwise be missing from the list.
  const entrances: ChoiceOptions<string> =
    areTexts || elements.some(({ anim }) => anim?.in && anim.in.fx in TEXT_ENTRANCES) ? allEntrances : ENTRANCES;
  return [
    labelledControl('Entrance', dropDown('Entrance', effect('in'), entrances, wide)),
    has('in')
      ? [
          numberBox('Start', inner('in', 'at', 0), { ...seconds, max: 120, icon: 'player-play' }),
          length('in', 'Length of the entrance'),
          ease('in', 'Pace of the entrance'),
          has('in', 'count') ? numberBox('Counts from', inner('in', 'from', 0), { min: -1e9, max: 1e9, icon: null, ...wide }) : nothing,
          has('in', 'bar')
            ? labelledControl(
                'Colour of the bar',
                colorBox('Colour of the bar', inner('in', 'color', '#1c7ce2'), { palette: docColors(scene) }),
              )
            : nothing,
        ]
      : nothing,
    labelledControl('While it is there', dropDown('While it is there', effect('emph'), EMPHASES, wide)),
    has('emph') ? length('emph', 'Length of one round') : nothing,
    labelledControl('Exit', dropDown('Exit', effect('out'), EXITS, wide)),
    has('out') ? [length('out', 'Length of the exit'), ease('out', 'Pace of the exit')] : nothing,
    has('out') && !isLast && next?.trans
      ? html`<p class="qz-quiet is-wide video-note">The next scene comes in by a transition, which takes it along.</p>`
      : nothing,
    wideButton('Choose for me', () => video.changeVideo('autoAnimate', { ids }), 'wand'),
    wideButton('Play the scene', () => video.playScene(), 'player-play'),
  ];
}
