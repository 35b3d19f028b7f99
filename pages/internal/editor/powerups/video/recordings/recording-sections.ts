/*
 * Turns the first selected recording into three titled lists of controls. A control reads its
 * value through the SelectionPart and hands back a patch of the element, where undefined stands
 * for the default. Which controls appear depends on the stored fields and on the pointer's track:
 * that loads in the background, and a redraw then builds the lists anew.
 */
import { nothing } from 'lit';
import { slider, switchBox } from '#common/widgets/controls.ts';
import { type DesignFill, docColors } from '#contract/powerups/design.ts';
import type { ClipElement } from '#contract/powerups/video.ts';
import { fillControls } from '../../design/properties/fill-controls.ts';
import type { SelectionPart } from '../../design/properties/SelectionPart.ts';
import { wideButton } from '../../design/properties/shapes.ts';
import type { TitledSection } from '../../stage/Sections.ts';
import type { QZ_VideoMaker_ID } from '../QZ_VideoMaker_ID.ts';
import { fetchTrack, knownTrack } from './tracks.ts';

const wide = { width: 'wide' } as const;
const inSeconds = (seconds: number) => `${seconds.toFixed(1)} s`;
/**
 * In seconds, the shortest piece that trimming leaves. A recording of 0.2 s or less gets no
 * sliders for its ends.
 */
const least = 0.1;

/** What the properties say of a recording: what of it plays, how it is framed, and where it comes nearer. */
export function recordingSections(video: QZ_VideoMaker_ID, part: SelectionPart<ClipElement>): TitledSection[] {
  const [clip] = part.elements;
  if (!clip) return [];
  return [
    ['clip', 'Recording', playing(video, part, clip)],
    ['clip-zooms', 'Zoom and pointer', nearness(video, part, clip)],
    ['clip-frame', 'Frame', frame(video, part, clip)],
  ];
}

function playing({ recordings }: QZ_VideoMaker_ID, part: SelectionPart<ClipElement>, clip: ClipElement): unknown[] {
  const { vdur = 0, id } = clip;
  // Without a trim the whole recording plays, from 0 to its length.
  const trimOf = ({ trim, vdur = 0 }: ClipElement) => trim ?? [0, vdur];
  const end = (index: 0 | 1) =>
    part.property(
      (each) => trimOf(each)[index],
      (value, each) => {
        const [from, to] = trimOf(each);
        // The end being moved stops short of the other, so the two never cross: with a trim of 2
        // to 8, a start of 9 becomes 7.9.
        const next = index === 0 ? [Math.min(value, to - least), to] : [from, Math.max(value, from + least)];
        // Sliders move in tenths and may miss the exact length, so half of the least piece is
        // allowed for. At 12.34 s, an end of 12.3 or 12.4 is past 12.29 and, with a start of 0,
        // stores no trim.
        const isWhole = next[0] === 0 && (next[1] ?? 0) >= vdur - least / 2;
        return { trim: isWhole ? undefined : [next[0], isWhole ? vdur : Math.min(next[1] ?? 0, vdur)] };
      },
    );
  // Rounded up to a tenth, so that the slider can reach the end: 12.34 s gives 12.4.
  const range = { min: 0, max: Math.ceil(vdur * 10) / 10, step: 0.1, toText: inSeconds };
  return [
    vdur > 2 * least ? [slider('Starts at', end(0), range), slider('Ends at', end(1), range)] : nothing,
    slider('Volume', part.field('vol', 1), { step: 0.05 }),
    vdur > 0 ? recordings.lengthOf(clip) : nothing,
    wideButton('Fit the scene to it', () => recordings.fitScene(id), 'clock'),
    qz_main.FILEMODE ? nothing : wideButton('Add another recording', () => recordings.pick(), 'video'),
  ];
}

function nearness(
  video: QZ_VideoMaker_ID,
  part: SelectionPart<ClipElement>,
  { id, events, zooms = [], screen = {} }: ClipElement,
): unknown[] {
  // Redraws the section once the track of the pointer has loaded.
  if (events && !knownTrack(events)) void fetchTrack(events).then((track) => track && video.stage?.redraw());
  // Unknown until the track has loaded, so rings and pointer are missing from the first drawing. A
  // track that cannot be had causes no redraw, which keeps this from going round in circles.
  const isOfBrowser = knownTrack(events)?.surface === 'browser';
  return [
    wideButton('Zoom in on clicks', () => video.recordings.zoomOnClicks(id), 'zoom-in'),
    zooms.length > 0
      ? [
          switchBox(zooms.length === 1 ? 'Play 1 zoom' : `Play ${zooms.length} zooms`, part.inner('screen', 'zoom', false), wide),
          screen.zoom
            ? slider('Depth', part.inner('screen', 'depth', 1.6), {
                min: 1.1,
                max: 3,
                step: 0.1,
                toText: (depth) => `${depth.toFixed(1)}×`,
              })
            : nothing,
        ]
      : nothing,
    isOfBrowser
      ? [
          switchBox('Rings at clicks', part.inner('screen', 'ripple', false), wide),
          slider('Pointer', part.inner('screen', 'cursor', 0), { max: 4, step: 0.5, toText: (size) => (size ? `${size}×` : 'Off') }),
          screen.cursor ? slider('Smoothness', part.inner('screen', 'smooth', 0), { step: 0.05 }) : nothing,
        ]
      : nothing,
  ];
}

function frame({ page }: QZ_VideoMaker_ID, part: SelectionPart<ClipElement>, { screen = {} }: ClipElement): unknown[] {
  // A missing chrome counts as a bar, so switching it on stores undefined, and the spread keeps
  // the other screen fields.
  const bar = part.property(
    (each) => each.screen?.chrome !== 'none',
    (isOn, each) => ({ screen: { ...each.screen, chrome: isOn ? undefined : 'none' } }),
  );
  // Stored as a strength but switched as a yes or no: off and on again gives 0.25, whatever it was
  // before.
  const shadow = part.property(
    (each) => Boolean(each.screen?.shadow),
    (isOn, each) => ({ screen: { ...each.screen, shadow: isOn ? 0.25 : undefined } }),
  );
  return [
    switchBox('Window bar', bar, wide),
    switchBox('Shadow', shadow, wide),
    slider('Margin', part.inner('screen', 'pad', 0), { max: 0.2, step: 0.01 }),
    screen.pad || screen.chrome !== 'none'
      ? slider('Corners', part.inner('screen', 'radius', 0), { max: 60, step: 1, toText: String })
      : nothing,
    fillControls('Backdrop', part.inner<DesignFill>('screen', 'bg', 'none'), { palette: page ? docColors(page) : [] }),
  ];
}
