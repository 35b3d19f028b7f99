// A power-up is a page. `quazel.js` gives it `powerupInterface`, whose operations answer promises.
const host = globalThis.powerupInterface;

const languages = {
  ...{ ar: 'Arabic', zh: 'Chinese', cs: 'Czech', da: 'Danish', nl: 'Dutch', en: 'English', fi: 'Finnish', fr: 'French', de: 'German' },
  ...{ el: 'Greek', he: 'Hebrew', hi: 'Hindi', it: 'Italian', ja: 'Japanese', ko: 'Korean', nb: 'Norwegian', pl: 'Polish' },
  ...{ pt: 'Portuguese', ru: 'Russian', es: 'Spanish', sv: 'Swedish', tr: 'Turkish', uk: 'Ukrainian', vi: 'Vietnamese' },
};

const element = (id) => document.getElementById(id);
const [pages, language, list, status, preview, find] = ['page', 'language', 'texts', 'status', 'preview', 'find'].map(element);

/** The field of each text, by the id of its component. */
const fields = new Map();
let mayWrite = false;
let isPreviewing = false;
let turn = 0;

// Each text has a name of its own, so that several people can write at once.
const nameOf = (id) => `${language.value}/${id}`;

async function start() {
  const user = await host.getUserInfo();
  mayWrite = Boolean(user) && user.role !== 'Reviewer';
  language.append(...Object.entries(languages).map(([code, name]) => new Option(name, code)));
  language.value = (user && (await host.getData('language'))) || 'de';
  await showPages();
  await showTexts();
}

async function showPages() {
  const all = await host.listPages();
  pages.replaceChildren(...all.map(({ id, name, isOpen }) => new Option(name, id, isOpen, isOpen)));
}

async function showTexts() {
  const own = ++turn;
  const { message: components } = await host.getSelectedComponentsCallbackHandler('powerup-i18n');
  const written = components.filter(({ text }) => /\p{L}/u.test(text));
  written.sort((one, other) => one.y - other.y || one.x - other.x);
  const values = await Promise.all(written.map(({ lid }) => host.getData(nameOf(lid))));
  // Meanwhile another page or language may have been chosen.
  if (own !== turn) return;
  fields.clear();
  list.replaceChildren(...written.map(({ lid, text }, index) => row(lid, text, textOf(values[index]))));
  status.textContent = written.length > 0 ? '' : 'This page has no texts yet.';
}

const textOf = (value) => (value === null || value?.status === 'fail' ? '' : String(value));

function row(id, text, value) {
  const [item, label] = [document.createElement('li'), document.createElement('label')];
  const field = Object.assign(document.createElement('textarea'), {
    value,
    rows: 1,
    readOnly: !mayWrite,
    lang: language.value,
    dir: 'auto',
  });
  field.addEventListener('input', () => store(nameOf(id), field));
  fields.set(id, field);
  label.append(text, field);
  item.append(label);
  return item;
}

const storing = new Set();

/** One after the other; what was typed meanwhile follows. */
async function store(name, field) {
  if (storing.has(field)) return;
  storing.add(field);
  for (let stored; stored !== field.value; ) {
    stored = field.value;
    const { status: result, message } = await host.putPublicData(name, JSON.stringify(stored), '', { isPublic: true });
    status.textContent = result === 'success' ? '' : `This could not be stored. ${message}`;
  }
  storing.delete(field);
  follow(name, field);
}

/** Somebody else may have written it too: all see the later one. */
async function follow(name, field) {
  const before = field.value;
  const value = await host.getData(name);
  const isResting = !storing.has(field) && field.value === before;
  if (isResting && value?.status !== 'fail' && textOf(value) !== before) field.value = textOf(value);
}

async function togglePreview() {
  if (isPreviewing) return host.cleanupPowerupData();
  const texts = Object.fromEntries([...fields].flatMap(([id, { value }]) => (value.trim() ? [[id, value]] : [])));
  const { status: result, message } = await host.previewPage({ texts, title: languages[language.value] });
  if (result === 'success') showPreviewing(true);
  else status.textContent = message;
}

function showPreviewing(isOn) {
  isPreviewing = isOn;
  preview.textContent = isOn ? 'End preview' : 'Preview';
}

async function findText() {
  const { status: result, message } = await host.getSelectedComponentsCallbackHandler('powerup-selectedcomponent');
  const field = result === 'success' && fields.get(message[0]?.lid);
  if (field) field.focus();
  else if (result === 'success') status.textContent = 'This has no text to translate.';
}

language.addEventListener('change', () => {
  host.cleanupPowerupData();
  if (mayWrite) host.putData('language', JSON.stringify(language.value), 'user');
  showTexts();
});
pages.addEventListener('change', () => host.loadPageComponents(pages.value));
preview.addEventListener('click', togglePreview);
find.addEventListener('click', findText);

// The open page has changed, a preview has ended, or somebody else has written something.
host.listen('refresh', async ({ pageId, hasPreviewEnded, name }) => {
  if (hasPreviewEnded) showPreviewing(false);
  if (pageId) {
    await showPages();
    await showTexts();
  }
  for (const [id, field] of fields) if (name === nameOf(id)) follow(name, field);
});

start();
