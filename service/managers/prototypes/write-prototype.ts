/*
 * Handles a request to make or change a prototype. writePrototype checks the request, lets either
 * designPrototype or changePrototype write the page, has missing pictures drawn if asked, and
 * stores the result as a new version, whose fields it answers. Path and token among those fields
 * are what a later request names, and presentOf uses them to find the version to go on from;
 * readPrototypeWords takes the same way to read the text.
 */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { DEVICES, type DeviceType } from '#contract/powerups/prototype.ts';
import { id } from '#contract/shapes.ts';
import { needsProject } from '../../ai/model/problems.ts';
import type { AnyAsking, WindowAsking } from '../../ai/Requests.ts';
import { Refusal } from '../../Refusal.ts';
import { drawEach, drawSlot, mostIllustrations, requirePictures, withoutLoss } from '../ai/illustrating.ts';
import { Artifacts, type StoredArtifact, type WrittenArtifact } from '../artifacts/Artifacts.ts';
import { askedFrame } from './asked.ts';
import { changePrototype } from './change-prototype.ts';
import { designPrototype } from './design-prototype.ts';
import { type PrototypeScreen, screensIn, withAttributes, wordsOfScreens } from './markup.ts';

/**
 * A field with catch falls back when its value is wrong; a wrong cid or frame, or more than 100
 * frames, fails the whole request.
 */
const request = z.object({
  cid: id.optional(),
  modify: z.boolean().catch(false),
  deviceType: z.enum(['mobile', 'tablet', 'desktop']).optional().catch(undefined),
  frames: z.array(askedFrame).max(100).default([]),
  prototypePath: z.string().catch(''),
  prototypeToken: z.string().catch(''),
  /** What the change is about: an element by its number, or a screen by its id. */
  scopeQzid: z.string().catch(''),
  scopeScreen: z.string().catch(''),
  addScreen: z.boolean().catch(false),
  scopeElementHtml: z.string().catch(''),
  enableImages: z.boolean().catch(false),
});

type Wanted = z.output<typeof request>;

/** Makes a prototype, or changes one of its elements or screens. Answers the fields of its component, or refuses with a code. */
export async function writePrototype(asking: AnyAsking): Promise<Record<string, unknown>> {
  // Fields of modifyData win over those of the same name beside it; Object() turns a missing one
  // into an empty object.
  const { data: wanted, success } = request.safeParse({ ...asking.data, ...Object(asking.data.modifyData) });
  if (!success) throw new Refusal('missing-ids');
  if (asking.desk) throw new Refusal(needsProject);
  const { caller, projectId } = asking;
  const artifacts = caller.service.use(Artifacts);
  const { cid = randomUUID() } = wanted;
  if (wanted.enableImages) requirePictures(asking);
  const answer = await artifacts.change(cid, async () => {
    const before = wanted.modify ? presentOf(asking, wanted, cid) : undefined;
    if (wanted.modify && !before) throw new Refusal('missing-ids');
    // An element number goes before a screen id if both are there.
    const picked = { opensNew: wanted.addScreen, ...(wanted.scopeQzid ? { number: wanted.scopeQzid } : { screen: wanted.scopeScreen }) };
    const written: Written = before
      ? await changePrototype(asking, before, picked)
      : await designPrototype(asking, wanted.frames, wanted.deviceType);
    // The problem belongs to the answer and is kept out of the version that gets stored.
    const { problem, ...version } = wanted.enableImages ? await withoutLoss(illustrate, asking, written) : written;
    // Checked after the slow work and right before storing, so a request aborted meanwhile adds no
    // version.
    asking.signal.throwIfAborted();
    caller.project(projectId, 'Editor');
    const fields = prototypeFields(artifacts.add(projectId, cid, version, before), before);
    return { ...fields, ...(!before && deviceFields(version)), ...(problem && { problem }) };
  });
  if (!answer) throw new Refusal('busy');
  return answer;
}

/** What stands on the screens of the prototype that a request names; nothing where there is none. */
export function readPrototypeWords({ data, ...asking }: AnyAsking): string | undefined {
  // A request that does not parse leaves named undefined, and the next line then answers nothing
  // instead of throwing.
  const { data: named } = request.safeParse(Object(data.modifyData));
  if (asking.desk || !named?.cid) return undefined;
  const found = presentOf(asking, named, named.cid);
  return found && `Title: ${found.title}\n${wordsOfScreens(found.page)}`;
}

function presentOf(
  { caller, projectId }: Pick<WindowAsking, 'caller' | 'projectId'>,
  { prototypePath, prototypeToken }: Wanted,
  cid: string,
) {
  // Reads back the path that prototypeFields builds: prototype/abc/7 gives 7, and a path without a
  // number at its end gives 0.
  const version = Number(/\/(\d+)$/.exec(prototypePath)?.[1]) || 0;
  const known = { artifactRev: version, artifactDataRev: 0, artifactToken: prototypeToken };
  return caller.service.use(Artifacts).present(projectId, cid, known);
}

/** What the component stores of it. A title that has not changed is left out: the user may have written another one. */
export function prototypeFields({ cid, token, rev, page, title }: StoredArtifact, before?: WrittenArtifact): Record<string, unknown> {
  return {
    cid,
    prototypeCid: cid,
    prototypePath: `prototype/${cid}/${rev}`,
    prototypeVersion: String(rev),
    prototypeEntry: 'index.html',
    prototypeToken: token,
    prototypeMode: before ? 'modify' : 'create',
    prototypeScreens: screensIn(page).map(screenFile),
    ...(title !== before?.title && { prototypeTitle: title }),
  };
}

/** The page that opens with this screen. */
export const screenFile = ({ id }: Pick<PrototypeScreen, 'id'>): string => `${id}.html`;

function deviceFields({ width }: WrittenArtifact): Record<string, unknown> {
  // Goes by the width of the finished prototype, not by the type asked for; a width that matches
  // no device counts as mobile.
  const type = (Object.keys(DEVICES) as DeviceType[]).find((each) => DEVICES[each].w === width) ?? 'mobile';
  const { w, h, label } = DEVICES[type];
  return { deviceType: type, deviceWidth: w, deviceHeight: h, deviceLabel: label };
}

const tell = (asking: AnyAsking, caption: string, share: number): void => asking.tellProgress?.(0, { caption, share });

/** `problem` says what it lacks. */
type Written = WrittenArtifact & { readonly problem?: string };

/** Draws what the first empty pictures say they show. */
async function illustrate(asking: AnyAsking, written: Written): Promise<Written> {
  const slots: { id: string; shows: string }[] = [];
  // Used for reading here: the callback adds no attributes and the resulting page is dropped. An
  // image needs a number to get a slot, as its drawing finds the way back by it.
  withAttributes(written.page, ({ name: tag, attribs: { src, alt, 'data-qzid': id } }) => {
    if (tag === 'img' && !src && id && slots.length < mostIllustrations) slots.push({ id, shows: alt || 'A friendly photo' });
    return '';
  });
  if (slots.length === 0) return written;
  const draw: typeof drawSlot = (each, slot) => {
    // The share is the position of the slot: the third of four gives 2 / 4 = 0.5.
    tell(each, 'Drawing the pictures…', slots.findIndex(({ id }) => id === slot.id) / slots.length);
    return drawSlot(each, slot);
  };
  const { drawn, problem } = await drawEach(asking, slots, '', mostIllustrations, draw);
  const pictures = new Map(drawn.map(({ id, imageID }) => [id, imageID]));
  const page = withAttributes(written.page, ({ attribs }) => {
    const picture = pictures.get(attribs['data-qzid'] ?? '');
    return picture ? `src="qzlib:${picture}"` : '';
  });
  // page comes last so that it replaces the one in written. Images without a drawing have no entry
  // in the map and stay as they were.
  return { ...problem, ...written, page };
}
