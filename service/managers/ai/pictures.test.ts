import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import sharp from 'sharp';
import { io, type Socket } from 'socket.io-client';
import { afterAll, expect, onTestFinished, test } from 'vitest';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { QZ_ImageManager } from '#contract/managers/QZ_ImageManager.ts';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import type { UserRecord } from '#contract/records/UserRecord.ts';
import { joinString } from '#contract/rooms/room.ts';
import { startTestModel } from '../../ai/model/startTestModel.ts';
import { startTestService } from '../../startTestService.ts';
import { Artifacts } from '../artifacts/Artifacts.ts';

interface Drawn {
  width: number;
  height: number;
  isCutOut?: boolean;
}

/**
 * A plain PNG of one colour. With isCutOut it is wholly transparent, which is how the service is
 * made to believe that a background was removed.
 */
const picture = ({ width, height, isCutOut = false }: Drawn) =>
  sharp({ create: { width, height, channels: 4, background: { r: 0, g: 128, b: 128, alpha: isCutOut ? 0 : 1 } } })
    .png()
    .toBuffer();

/** Draws a picture of this size, and keeps what it was asked. */
let drawn: Drawn = { width: 64, height: 32 };
/**
 * Makes the server refuse all drawing and changing of pictures, while the list of models and the
 * three media addresses still answer.
 */
let isBroken = false;
/** What it does not draw. */
let unwanted = '';
/**
 * Makes changing a picture end in a 404, as with a server that has no such address, while drawing
 * new ones goes on.
 */
let onlyDraws = false;
/**
 * Grows over the whole run and is never emptied, so later tests look at its end or remember its
 * length beforehand. Requests for the list of models are not written down.
 */
const asked: { url?: string; body: string }[] = [];
const server = createServer(async (request, response) => {
  // Handled before the switches are looked at, so isBroken and unwanted do not touch these
  // addresses.
  if (request.url === '/v1/sound-generation' || request.url === '/video' || request.url === '/3d/generations') {
    asked.push({ url: request.url, body: await text(request) });
    const made = `made by ${request.url}`;
    // Sound is answered as bare bytes, the other two as base64 inside JSON. The content is plain
    // text and no real film or model, so the tests can check just how it is kept.
    const answer = request.url.startsWith('/v1') ? made : JSON.stringify({ data: [{ b64_json: Buffer.from(made).toString('base64') }] });
    return response.end(answer);
  }
  if (request.url === '/v1/models') return response.end('{"data":[{"id":"brush"}]}');
  // Written down before any refusal, so a request that fails is found in the log too.
  asked.push({ url: request.url, body: await text(request) });
  response.setHeader('content-type', 'application/json');
  if (onlyDraws && request.url?.endsWith('/edits')) return response.writeHead(404).end('{}');
  // The last entry is the one of this very request, even when several come at once: nothing is
  // awaited between adding it and looking at it here.
  if (isBroken || (unwanted && asked.at(-1)?.body.includes(unwanted)))
    return response.writeHead(400).end('{"error":{"message":"No paint"}}');
  return response.end(JSON.stringify({ created: 1, data: [{ b64_json: (await picture(drawn)).toString('base64') }] }));
});
// Port 0 lets the system choose a free one, so the address can be read further down only because
// listening is awaited here.
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
afterAll(() => void server.close());
/** Six frames, which is more than other things get pictures. */
const between = (first: number, scene: string) =>
  Array.from({ length: 6 }, (_, index) => ({ title: 'Wind', shows: `Grass in wind of force ${first + index}.`, scene }));

const kite = { widget: 'picture', text: 'A kite', items: [] };
/**
 * The same kite stands twice in one row, so that a test can see what happens to two pictures that
 * show the same.
 */
const page = { title: 'Kites', device: 'desktop', menu: [], sections: [{ rows: [[kite, kite]] }] };
/**
 * Tells the requests apart by words of the first message. What matches none of them gets one large
 * object that holds fields for many kinds of content at once, from which each writer takes what it
 * needs.
 */
const model = await startTestModel(({ messages }) => {
  const told = JSON.stringify(messages[0]);
  // The picture is to stand behind the second block of the text, which is the list. The square
  // brackets would break a Markdown image, so they are there to be removed.
  if (told.includes('pictures for a text')) return JSON.stringify({ pictures: [{ behind: 2, shows: 'A [red] kite' }] });
  if (told.includes('You design a prototype'))
    return JSON.stringify({ title: 'Kites', device: 'mobile', screens: [{ ...page, title: 'Start', links: [] }] });
  if (told.includes('its title and its menu')) return JSON.stringify(page);
  return JSON.stringify({
    title: 'Kites',
    words: ['Light', 'High', 'Free'],
    colours: ['#ffffff', '#88ccff', '#3366aa', '#112233'],
    heading: 'Anton',
    text: 'Lato',
    photos: ['A kite', 'A beach', 'Hands with string'],
    events: ['First kite', 'Last kite'].map((title) => ({ title, date: '1901', description: 'It flew.' })),
    markdown: '# Kites\n\n- Paper\n- String\n\nFly.',
    characters: [{ name: 'Mo', looks: 'A small girl' }],
    scenes: [
      { name: 'Beach', looks: 'Wide and windy' },
      { name: 'Sky', looks: 'Blue' },
    ],
    frames: [
      { title: 'Start', shows: 'Mo holds a kite.', character: 'Mo', scene: 'Beach' },
      ...between(0, 'Beach'),
      ...between(6, 'Sky'),
      { title: 'End', shows: 'It flies.', scene: 'Sky' },
    ],
    device: 'phone',
    menu: [],
    sections: [{ rows: [[{ widget: 'image', text: 'A kite', items: [], icon: '' }]] }],
  });
});
afterAll(() => model.close());
// Both models have to run by now, since their addresses are known only after they have started.
Object.assign(process.env, { QZ_AI: model.url, QZ_AI_PICTURES: `http://127.0.0.1:${(server.address() as AddressInfo).port}/v1` });

const service = await startTestService();
afterAll(() => service.close());
const ada = await service.signUp('ada@example.com');
const grace = await service.signUp('grace@example.com');
const projects = service.manager<QZ_ProjectManager>('QZ_ProjectManager');
const images = service.manager<QZ_ImageManager>('QZ_ImageManager', ada);
await projects.create(ada, { id: 'board', title: 'Board', projectType: 'uidrawing', drawingType: 'wireframe' });
// Grace begins as an Editor who may add pictures. A later test takes that right from her and does
// not give it back.
await projects.addCollaborator(ada, 'board', grace.username, 'Editor');

/**
 * Opens a new connection for each request, so that answers of earlier ones cannot mix in. A
 * refusal is no rejection here: it resolves as an answer with an error, which the tests then look
 * at.
 */
async function draw({ username, password }: UserRecord, data: object, comptype = 'QZ_ImageComp'): Promise<AIAnswer> {
  const socket: Socket = io(service.url, { auth: { username, password }, transports: ['websocket'], forceNew: true });
  onTestFinished(() => void socket.disconnect());
  // The socket has to be in the room of the project before it asks for anything, so joining is
  // awaited.
  await socket.emitWithAck('adduser', joinString(crypto.randomUUID(), username, 'board'));
  // The listeners are set before the request is sent, or a quick answer could be missed. Most
  // answers are recognised by their reqid, while the split of a picture replies with an event of
  // its own.
  const answer = new Promise<AIAnswer>((resolve) => {
    socket.on('updatemsg', (_name, message) => message.reqid === 'one' && resolve(message));
    socket.on('qz-imagelayers-reply', resolve);
  });
  // Components and renders go out as gencompdata, the rest as aitool. So QZ_ImageComp and
  // gendesignrender take the first way, genui and genimage the second.
  const asking =
    comptype.startsWith('QZ_') || comptype.endsWith('render') ? { cmd: 'gencompdata', comptype } : { cmd: 'aitool', aitype: comptype };
  // The data is spread last, so a test could also set its own reqid, but draw would then wait in
  // vain for "one".
  await socket.emitWithAck('sendmsg', { ...asking, sessionID: '', data: { reqid: 'one', ...data } });
  return answer;
}

test('a picture is drawn into the library, and one that is changed keeps its box if its form stays', async () => {
  const { data: first } = await draw(ada, { prompt: 'a lighthouse' });
  expect(first).toEqual({ imageID: expect.any(String), width: 64, height: 32 });
  expect(await images.list(ada.company, 'board')).toMatchObject([{ id: first?.imageID, name: 'a lighthouse.png', width: 64 }]);
  // The first entry of the log is this drawing because no test before it has asked for a picture.
  expect(JSON.parse(asked[0]?.body ?? '')).toMatchObject({ prompt: 'a lighthouse', model: 'brush' });

  const imageurl = `${service.url}files/app/lattico/company/${ada.company}/projects/board/images/${first?.imageID}`;
  // The server still draws 64 by 32, the form of the original, so the answer names no size and the
  // window keeps its box.
  expect((await draw(ada, { prompt: 'at night', imageurl })).data).toEqual({ imageID: expect.any(String) });
  // Another form now, so the answer has to bring the new size. This setting stays for the tests
  // that follow.
  drawn = { width: 50, height: 50 };
  expect((await draw(ada, { prompt: 'at night', imageurl })).data).toMatchObject({ width: 50, height: 50 });
  // Compares the whole log, which works only as long as this test is the first to draw.
  expect(asked.map(({ url }) => url)).toEqual(['/v1/images/generations', '/v1/images/edits', '/v1/images/edits']);
});

test('nobody has a picture drawn who may add none, or sees one of another project', async () => {
  const before = asked.length;
  // The address names another project than the one the socket has joined.
  const imageurl = `${service.url}files/app/lattico/company/${ada.company}/projects/other/images/x`;
  expect(await draw(ada, { prompt: 'at night', imageurl })).toHaveProperty('error');
  // Changed directly in the database and not undone, and the test about removing backgrounds
  // relies on it.
  await service.changeRights('UPDATE projectMembers SET sharePerm = \'{"canUploadImage":false}\' WHERE userid = ?', grace.username);
  expect(await draw(grace, { prompt: 'a lighthouse' })).toMatchObject({ error: expect.stringContaining('You may not') });
  // Both were refused before a model was asked, so nothing was spent on them.
  expect(asked).toHaveLength(before);
});

/**
 * Each row holds the type of component, the field of the answer with the id, the setting that
 * names the model, the plural in the refusal, the ending of the file, the address asked and what
 * the request must contain. The viewer of 3D models sends a picture, the other two send words.
 */
const players = [
  ['QZ_VideoPlayer_ID', 'generatedvideoid', 'QZ_AI_VIDEO_MODEL', 'videos', '.mp4', '/video', { prompt: 'a kite' }],
  ['QZ_AudioPlayer_ID', 'generatedaudioid', 'QZ_AI_SOUND_MODEL', 'sounds', '.mp3', '/v1/sound-generation', { text: 'a kite' }],
  ['QZ_3DModelViewer_ID', 'generated3dmodelid', 'QZ_AI_3D_MODEL', '3D models', '.glb', '/3d/generations', { image: expect.any(String) }],
] as const;

test.each(players)('%s gets a file that a model has made, where one is set up', async (type, field, setting, plural, ending, url, sent) => {
  expect(await draw(ada, { prompt: 'a kite' }, type)).toMatchObject({ error: `No model for ${plural} is set up.` });
  // The drawing server also plays the media server, whose addresses begin at the root, so the
  // version is cut off.
  const address = process.env.QZ_AI_PICTURES?.replace('/v1', '');
  Object.assign(process.env, { QZ_AI_MEDIA: address, [setting]: 'maker' });
  onTestFinished(() => {
    // Without this the next row would begin with a media server already set, and its first request
    // is to be refused.
    delete process.env.QZ_AI_MEDIA;
  });
  const { data } = await draw(ada, { prompt: 'a kite' }, type);
  expect(data).toEqual({ [field]: expect.any(String), generatedtitle: 'a kite' });
  // The answer gives the id without an ending, while the library keeps the file under the id with
  // it.
  const id = data?.[field] + ending;
  expect((await images.list(ada.company, 'board')).find((file) => file.id === id)).toMatchObject({ name: `a kite${ending}` });
  const { body = '{}' } = asked.findLast((each) => each.url === url) ?? {};
  expect(JSON.parse(body)).toMatchObject(sent);
});

test('a document has drawn pictures in it when that is asked for', async () => {
  const { data } = await draw(ada, { prompt: 'kites', enableImages: true }, 'QZ_Markdown2_ID');
  // Files of earlier tests are named after kites too, so this takes the first match and counts on
  // the newest being listed first.
  const [picture] = (await images.list(ada.company, 'board')).filter(({ name }) => name.includes('kite'));
  // The picture follows the second block, the list, and its text has lost the brackets.
  expect(data?.generatedDoc).toBe(`# Kites\n\n- Paper\n- String\n\n![A red kite](${picture?.id})\n\nFly.`);
  const plain = '# Kites\n\n- Paper\n- String\n\nFly.';
  expect((await draw(ada, { prompt: 'kites' }, 'QZ_Markdown2_ID')).data).toEqual({ generatedDoc: plain });
  isBroken = true;
  // Undone by the hook and not at the end of the test, so that a failed expectation does not leave
  // the server broken for the tests that follow.
  onTestFinished(() => {
    isBroken = false;
  });
  const { data: half } = await draw(ada, { prompt: 'kites', enableImages: true }, 'QZ_Markdown2_ID');
  // The text arrives whole although no picture could be drawn, and the problem is told beside it.
  expect(half).toEqual({ generatedDoc: plain, problem: expect.stringMatching(/^The pictures are missing\. \S/) });
});

test('a prototype has drawn pictures in it when that is asked for, and is there also without them', async () => {
  const ask = () => draw(ada, { prompt: 'kites', enableImages: true }, 'QZ_PrototypeLite_ID');
  const { data } = await ask();
  expect(data).toMatchObject({ prototypeTitle: 'Kites', prototypeScreens: ['start.html'] });
  // The page refers to the picture by an address of the library instead of carrying its bytes. The
  // page itself is fetched with the id and the token from the answer.
  expect(service.inside.use(Artifacts).page(String(data?.cid), String(data?.prototypeToken), 1)?.page).toMatch(/<img src="qzlib:[\w-]+"/);
  isBroken = true;
  onTestFinished(() => {
    isBroken = false;
  });
  expect((await ask()).data).toMatchObject({ prototypeTitle: 'Kites', problem: expect.stringMatching(/^The pictures are missing\. \S/) });
});

test('the events of a timeline get pictures as covers when that is asked for', async () => {
  const { data } = await draw(ada, { prompt: 'kites', enableImages: true }, 'QZ_Timeline_ID');
  const [event] = JSON.parse(String(data?.generatedtext)).events;
  // The name of a cover begins with the title of its event, followed by that of the timeline,
  // which finds it among the other kites.
  const [picture] = (await images.list(ada.company, 'board')).filter(({ name }) => name.startsWith('First kite, Kites'));
  expect([event.coverType, event.coverFileID]).toEqual(['image', picture?.id]);
});

test('of several pictures those are there that can be had, and it is said that others are missing', async () => {
  // The server refuses each drawing whose request contains these words, so of the two events just
  // the second goes without a cover.
  unwanted = 'Last kite';
  onTestFinished(() => {
    unwanted = '';
  });
  const { data } = await draw(ada, { prompt: 'kites', enableImages: true }, 'QZ_Timeline_ID');
  const { events } = JSON.parse(String(data?.generatedtext));
  expect(events.map(({ coverType }: { coverType?: string }) => coverType)).toEqual(['image', undefined]);
  // "Some pictures" is said when a part is missing, "The pictures" when there are none at all, as
  // in the tests above.
  expect(data?.problem).toMatch(/^Some pictures are missing\. \S/);
});

test('a screen has its pictures, also two that show the same, and is there without them', async () => {
  const ask = () => draw(ada, { prompt: 'A page about kites', includeImages: true }, 'genui');
  const { data } = await ask();
  // Here the bytes lie in the HTML itself, as data addresses, and both kites of the row have
  // theirs.
  expect(String(data?.html).match(/<img src="data:image\/png;base64,[^"]+" alt="A kite"/g)).toHaveLength(2);
  isBroken = true;
  onTestFinished(() => {
    isBroken = false;
  });
  const { data: bare } = await ask();
  // The images stay in the page with their text but without a source, so the layout is there even
  // if nothing was drawn.
  expect(bare).toEqual({
    html: expect.stringContaining('<img alt="A kite"'),
    title: 'Kites',
    problem: expect.stringMatching(/^The pictures/),
  });
});

test('frames of a storyboard get covers on which everybody looks as they do elsewhere, and each portrait has an address', async () => {
  const { data } = await draw(ada, { prompt: 'kites', enableImages: true, pictureStyle: 'Style: Ink' }, 'QZ_StoryBoard_ID');
  const { scenes, characters } = JSON.parse(String(data?.generatedtext));
  const { frames } = scenes[0];
  expect(frames[0].characterId).toBe(characters[0].id);
  // The model tells 1 + 6 + 6 + 1 = 14 frames, and all of them have a cover, although six of each
  // scene come from the helper between.
  expect(frames.map(({ coverType }: { coverType: string }) => coverType)).toEqual(Array(14).fill('image'));
  const [drawnFirst] = asked.filter(({ body }) => body.includes('Mo holds a kite'));
  // The request for a frame repeats how its character and its scene look, and the style asked for.
  // A model that draws each frame on its own could not keep them alike otherwise.
  for (const words of ['Mo: A small girl', 'Beach: Wide and windy', 'Style: Ink']) expect(drawnFirst?.body).toContain(words);
  const { data: portrait } = await draw(ada, { prompt: 'A portrait of Mo', content: 'A small girl' }, 'gencharacterimage');
  const address = String(portrait?.generatedcharacterimage);
  // What follows the folder of images in the address is the id in the library, so the portrait is
  // kept there and not just sent.
  const [, id] = address.split('/images/');
  expect(await images.list(ada.company, 'board')).toContainEqual(expect.objectContaining({ id, name: 'A portrait of Mo.png' }));
});

test('a design is rendered after its snapshot, with all that it says', async () => {
  const { data: snapshot } = await draw(ada, { prompt: 'a sketch' });
  // The text holds an escaped apostrophe and a tag, so the test can see that the model gets plain
  // words: Don't miss it.
  const designData = JSON.stringify({
    c: [
      { t: 'QZ_Text', text: 'Don&#039;t <b>miss</b> it' },
      { t: 'QZ_ImageComp', text: 'A kite' },
    ],
  });
  const snapshotUrl = `${service.url}files/app/lattico/company/${ada.company}/projects/board/images/${snapshot?.imageID}`;
  const request = { prompt: 'at night', designData, designTitle: 'Kites', snapshotUrl, renderStyle: 'photo', renderModel: '' };
  const { data } = await draw(ada, request, 'gendesignrender');
  const { url, body = '' } = asked.at(-1) ?? {};
  expect(url).toBe('/v1/images/edits');
  // A change is sent as a form and not as JSON, so the quotation marks stand in the body without
  // backslashes. The style photo arrives as the word Photographic.
  for (const words of ['"Don\'t miss it"', 'Its pictures show: A kite.', 'Photographic', 'at night']) expect(body).toContain(words);
  // The snapshot was handed to the model as a picture to start from, which renderReferenced tells
  // the window.
  expect(data).toMatchObject({ generateddesignrender: expect.stringContaining(String(data?.renderImageID)), renderReferenced: true });
  expect(await images.list(ada.company, 'board')).toContainEqual(expect.objectContaining({ id: data?.renderImageID, name: 'Kites.png' }));
});

test('a mood board has its pictures drawn when that is asked for', async () => {
  const { data } = await draw(ada, { prompt: 'Kites', enableImages: true }, 'QZ_MoodFrame_ID');
  const pictures = JSON.parse(String(data?.generatedui)).c.filter(({ t }: { t: string }) => t === 'QZ_ImageComp');
  // One for each of the three photos that the text model named.
  expect(pictures).toHaveLength(3);
  expect(pictures[0]).toMatchObject({ iid: expect.stringMatching(/^[\w-]+$/), oes: { width: expect.any(Number) }, showAltText: false });
});

test('a wireframe gets its pictures with the screen or later, those that can be had, and is rendered with its words', async () => {
  const { data: made } = await draw(ada, { prompt: 'Kites', enableImages: true }, 'QZ_Wireframe_ID');
  expect(JSON.parse(String(made?.generatedwireframe)).sections[0].rows[0][0].picture).toMatch(/^[\w-]+$/);
  const pictures = ['A kite', 'A beach'].map((shows, index) => ({ id: `${index}`, shows }));
  // The prompt is empty on purpose: what the user wrote comes in userPrompt and is added to what
  // each picture shows, as in "A beach. at night".
  const fill = () => draw(ada, { prompt: '', userPrompt: 'at night', fillPictures: true, pictures }, 'QZ_Wireframe_ID');
  const { data: filled } = await fill();
  const step = (id: string) => ({ do: 'picture', id, image: expect.stringMatching(/^[\w-]+$/) });
  // The answer holds steps for changing the wireframe that exists, one for each picture asked for,
  // in the order of the request.
  expect(JSON.parse(String(filled?.generatedwireframe))).toEqual({ steps: [step('0'), step('1')] });
  expect(asked.at(-1)?.body).toContain('A beach. at night');
  isBroken = true;
  onTestFinished(() => {
    isBroken = false;
  });
  // If not one of the pictures can be had there is nothing to fill in, so this ends as an error
  // and not as a problem beside a result.
  expect(await fill()).toHaveProperty('error');
  // Mended here already because the test goes on to draw. The hook above is for the case that an
  // expectation fails before this line.
  isBroken = false;
  const wireframeDoc = { title: 'Kites', widgets: [{ id: 'a', widget: 'button', text: 'Fly', items: [] }] };
  const { data } = await draw(ada, { prompt: 'in snow', wireframeDoc, renderStyle: 'dark' }, 'genwireframerender');
  // Without a snapshot the request is JSON, so the quotation marks around Fly are escaped in its
  // body.
  for (const words of ['It says: \\"Fly\\".', 'Light words on a dark ground', 'in snow']) expect(asked.at(-1)?.body).toContain(words);
  expect(data).toMatchObject({ generatedwireframerender: expect.stringContaining(String(data?.renderImageID)), renderReferenced: false });
});

test('the empty pictures of a design are drawn in its look, and it is rendered with all that it says', async () => {
  const look = {
    style: 'Soft watercolours',
    cast: [
      { id: 'mo', description: 'A small brown dog' },
      { id: 'zoe', description: 'A girl' },
    ],
  };
  // Three of the images are to be drawn: one, two and both. The image named there already has a
  // source, and the one named locked may not be changed. The image two has no prompt, so it has to
  // get its subject from elsewhere in the design.
  const els = [
    { id: 'text', type: 'text', text: 'Dogs in the park', size: 60 },
    { id: 'one', type: 'image', prompt: 'Mo runs' },
    { id: 'two', type: 'image' },
    { id: 'both', type: 'image', prompt: 'Zoe feeds Mo' },
    { id: 'there', type: 'image', src: 'https://quazel.example/a.png' },
    { id: 'locked', type: 'image', lock: true },
  ];
  const designDoc = { w: 1080, h: 1080, els, look, title: 'Sunday' };
  // The log already holds the requests of earlier tests, so this length marks where those of this
  // design begin.
  const before = asked.length;
  const { data } = await draw(ada, { prompt: 'Fill', userPrompt: 'at night', fillPictures: true, designDoc }, 'QZ_Design_ID');
  const size = { width: expect.any(Number), height: expect.any(Number) };
  const picture = (id: string) => ({ id, imageID: expect.stringMatching(/^[\w-]+$/), ...size });
  // Besides the pictures, each member of the cast comes back with the address of a portrait, so
  // that later pictures can be made from it.
  expect(JSON.parse(String(data?.generateddesign))).toEqual({
    pictures: [picture('one'), picture('two'), picture('both')],
    cast: look.cast.map((member) => ({ ...member, ref: expect.stringMatching(/^http.*\/images\/[\w-]+$/) })),
  });
  // A character in several pictures is drawn alone first, and those pictures are made from that.
  const bodies = asked.slice(before).map(({ body }) => body);
  const told = ['A small brown dog', 'A girl', 'Mo runs', 'at night', 'Soft watercolours', 'Dogs in the park, Sunday', 'Zoe feeds Mo'];
  // Each row lists which of the words one request contains, in the order of told and not in that
  // of the body. The portraits lack the wish of the user, "at night", and the image without a
  // prompt is described by the text and the title of the design.
  expect(bodies.map((body) => told.filter((words) => body.includes(words)))).toEqual([
    ['A small brown dog', 'Soft watercolours'],
    ['A girl', 'Soft watercolours'],
    ['A small brown dog', 'Mo runs', 'at night', 'Soft watercolours'],
    ['at night', 'Soft watercolours', 'Dogs in the park, Sunday'],
    ['A small brown dog', 'A girl', 'at night', 'Soft watercolours', 'Zoe feeds Mo'],
  ]);
  // Counts the pictures sent along as parts of a form: none for the two portraits and for the
  // image without characters, one where Mo runs, two where Zoe feeds Mo.
  expect(bodies.map((body) => body.match(/name="image/g)?.length ?? 0)).toEqual([0, 0, 1, 0, 2]);
  const names = (await images.list(ada.company, 'board')).map(({ name }) => name);
  expect(names).toEqual(expect.arrayContaining(['Mo runs.png', 'Dogs in the park, Sunday.png']));
  const designData = JSON.stringify({ pages: [{ els }] });
  await draw(ada, { prompt: '', designData, designTitle: 'Sunday' }, 'gendesignrender');
  // The pictures are told by their prompts, so the images without one are not named.
  for (const words of ['\\"Dogs in the park\\"', 'Its pictures show: Mo runs; Zoe feeds Mo.']) expect(asked.at(-1)?.body).toContain(words);
});

test('one room of a floor plan is pictured from the inside, with what stands in it', async () => {
  // Lengths in the plan are half metres: the Den of 8 by 6 is told to the model as 4 × 3 m.
  const rooms = [
    { id: 'a', label: 'Den', type: 'living', x: 0, y: 0, w: 8, h: 6, note: 'For two cats' },
    { id: 'b', label: 'Bath', type: 'bathroom', x: 8, y: 0, w: 4, h: 6 },
  ];
  // The sofa belongs to no room by name. It stands at 1, 1, within the bounds of the Den, and so
  // is told as part of it.
  const floorPlanDoc = { title: 'Home', rooms, items: [{ id: 'c', asset: 'sofa-3', x: 1, y: 1, r: 0 }] };
  const drawRoom = (roomId: string) => draw(ada, { prompt: 'at noon', floorPlanDoc, roomId, renderStyle: 'nordic' }, 'genfloorplanrender');
  const { data } = await drawRoom('a');
  expect(data).toMatchObject({ generatedfloorplanrender: expect.stringContaining(String(data?.renderImageID)), renderReferenced: false });
  for (const words of ['4 × 3 m, with: Three-seat sofa. For two cats', 'Nordic', 'at noon']) expect(asked.at(-1)?.body).toContain(words);
  expect(asked.at(-1)?.body).not.toContain('Bath');
  // The value plan is the id of no room here and asks for the whole floor, so the Bath that was
  // left out before is now told as well.
  await drawRoom('plan');
  expect(asked.at(-1)?.body).toContain('Bath');
});

test('a picture is kept without its background, unless nothing of it was cut out or somebody may add none', async () => {
  const { data } = await draw(ada, { prompt: 'a kite' });
  const id = String(data?.imageID);
  const remove = (newId: string, manager = images) => manager.removeBackgroundImage('board', ada.company, id, newId, '');
  // The server still draws opaque pictures, so nothing was cut out. The answer is an empty string
  // instead of a new id, and the list further down shows that nothing was kept.
  expect(await remove('opaque')).toBe('');
  // From here on the server sends transparent pictures, which count as cut out.
  drawn = { width: 64, height: 32, isCutOut: true };
  expect(await remove('cut')).toBe('cut');
  const list = await images.list(ada.company, 'board');
  expect(list.find((image) => image.id === 'cut')).toMatchObject({ name: 'a kite without background.png' });
  expect(list.some((image) => image.id === 'opaque')).toBe(false);
  // The id of the original is taken already, so the call is rejected and does not replace that
  // picture.
  await expect(remove(id)).rejects.toThrow('There is a picture with this id already.');
  // Grace is still an Editor, but the right to add pictures was taken from her in an earlier test.
  await expect(remove('other', service.manager<QZ_ImageManager>('QZ_ImageManager', grace))).rejects.toThrow('You may not');
});

test('a sketched picture that a window of another version has chosen comes as its bytes', async () => {
  const { data: sketched } = await draw(ada, { prompt: 'a kite' }, 'genimage');
  const { data } = await draw(ada, { url: sketched?.generatedimage, component: 'c' }, 'downloadaiimage');
  // The sketch is a data address, so what follows the comma is its content in base64.
  const [, content = ''] = String(sketched?.generatedimage).split(',');
  // The component named in the request comes back unchanged, and the picture arrives as binary
  // data and not as text.
  expect(data).toEqual({ component: 'c', image: Buffer.from(content, 'base64') });
});

test('a picture is split where the server can cut something out, and nothing is left of a split that fails', async () => {
  // Set back to an opaque picture, since the test about backgrounds left the server drawing
  // transparent ones.
  drawn = { width: 64, height: 32 };
  const { data } = await draw(ada, { prompt: 'a beach' });
  const split = () => draw(ada, { fileid: data?.imageID, layers: 4 }, 'genimagelayers');
  const count = async () => (await images.list(ada.company, 'board')).length;
  const before = await count();
  // The model does answer, but with an opaque picture. Nothing was cut out of it, so there is no
  // layer to be had.
  expect((await split()).error).toBe('The model for pictures cannot take one apart.');
  onlyDraws = true;
  // A 404 for changing a picture is told differently from a poor result, as the model then lacks
  // the ability altogether.
  expect((await split()).error).toBe('The model for pictures only draws new ones. It cannot change one.');
  onlyDraws = false;
  // Neither of the two failed splits has left a layer in the library.
  expect(await count()).toBe(before);
});
