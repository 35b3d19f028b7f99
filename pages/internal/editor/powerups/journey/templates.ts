/*
 * Holds ready-written example journeys and turns a chosen one into a `Journey`. The table is
 * written for easy editing: a template maps stage names to their content, and `meets` maps an icon
 * to its label. `journeyFrom` unfolds both maps into the lists that `journeyOf` takes, and the
 * order of the keys becomes the order of the steps. The key type `TemplateName` ties the table to
 * the list of names, so a name without an entry here fails the type check.
 */
import type { Journey } from '#contract/powerups/journey.ts';
import { type JourneyStep, journeyOf } from '#contract/powerups/journey-steps.ts';
import type { TemplateName } from './journey-template-names.ts';

/** Icons with their labels. */
type Written = Omit<JourneyStep, 'stage' | 'meets'> & { readonly meets: Readonly<Record<string, string>> };

/** The templates, with their content by the names of the stages. */
const templates: Readonly<Record<TemplateName, Readonly<Record<string, Written>>>> = {
  purchase: {
    Discover: {
      does: 'Sees a lamp at a friend’s home and looks for it in the evening, on the sofa.',
      meets: { search: 'Search', 'message-circle': 'Friend' },
      feels: 1,
      hinders: 'The first results are advertisements for other lamps.',
      idea: 'Name our lamps as people describe them: “reading lamp with a wooden foot”.',
    },
    Compare: {
      does: 'Opens four shops in four tabs and compares price, size and delivery.',
      meets: { world: 'Shops', star: 'Reviews' },
      feels: 2,
      hinders: 'The size is only in a drawing, and nobody shows the lamp on a desk.',
      idea: 'Show the lamp beside things that everybody knows, such as a cup.',
    },
    Pay: {
      does: 'Puts the lamp into the basket and wants to pay before the train comes.',
      meets: { 'shopping-cart': 'Basket', 'credit-card': 'Payment' },
      feels: 3,
      hinders: 'The delivery costs appear on the last page, and an account is needed.',
      idea: 'Say the whole price from the start, and let people buy as guests.',
    },
    Wait: {
      does: 'Follows the parcel, and stays at home on Thursday morning.',
      meets: { mail: 'E-mail', 'truck-delivery': 'Courier' },
      feels: 2,
      hinders: '“Between 8 and 18 o’clock” is a whole day.',
      idea: 'Offer an hour, or a shop nearby.',
    },
    Enjoy: {
      does: 'Puts the lamp together in five minutes and sends a picture to the friend.',
      meets: { package: 'Parcel', bulb: 'Lamp' },
      feels: 0,
      hinders: 'The box is too large for the bin.',
      idea: 'Take the box back with the next delivery.',
    },
  },
  firstday: {
    'The week before': {
      does: 'Wonders what to wear, when to come and whether to bring lunch.',
      meets: { mail: 'Welcome letter', phone: 'Call' },
      feels: 2,
      hinders: 'The contract is the last thing that came, a month ago.',
      idea: 'Send one page: when, where, who waits for you, what happens until noon.',
    },
    Arrive: {
      does: 'Stands at the reception ten minutes early and says the name of the manager.',
      meets: { building: 'Reception', 'id-badge-2': 'Badge' },
      feels: 3,
      hinders: 'Nobody at the reception knows that somebody new comes today.',
      idea: 'A colleague waits at the door, with the badge.',
    },
    'Set up': {
      does: 'Unpacks the computer and signs in to eleven programs.',
      meets: { 'device-laptop': 'Computer', key: 'Passwords' },
      feels: 2,
      hinders: 'Three of the sign-ins need somebody who is on holiday.',
      idea: 'Have every account ready the day before, and try it.',
    },
    'Meet the team': {
      does: 'Has lunch with the team and hears who does what, and who bakes.',
      meets: { users: 'Team', coffee: 'Lunch' },
      feels: 0,
      hinders: 'Fourteen names in one hour.',
      idea: 'A page with faces, names and one thing to ask each about.',
    },
    'First task': {
      does: 'Corrects a small mistake on the web site, which is online before five.',
      meets: { 'clipboard-list': 'Task', check: 'Done' },
      feels: 0,
      hinders: 'The way home is long enough to doubt all of it.',
      idea: 'End the day with ten minutes: what was good, what comes tomorrow.',
    },
  },
  doctor: {
    'Feel ill': {
      does: 'Has had a cough for two weeks and reads about it at night.',
      meets: { search: 'Search', home: 'Home' },
      feels: 3,
      hinders: 'Every page ends with the worst illness.',
      idea: 'Say on our page when a cough needs a doctor, and when it needs tea.',
    },
    'Get a date': {
      does: 'Calls at eight, and again at ten past eight.',
      meets: { phone: 'Telephone', calendar: 'Calendar' },
      feels: 3,
      hinders: 'The line is busy for forty minutes, then the day is full.',
      idea: 'Show free times online, and call back who rings in vain.',
    },
    Wait: {
      does: 'Sits between two people who cough more, and fills in a form.',
      meets: { clock: 'Waiting room', 'clipboard-heart': 'Form' },
      feels: 2,
      hinders: 'The form asks what the last one asked in March.',
      idea: 'Send a message when it is time, so that people can wait outside.',
    },
    'See the doctor': {
      does: 'Tells it all in two minutes, and is listened to.',
      meets: { stethoscope: 'Examination', 'message-circle': 'Talk' },
      feels: 1,
      hinders: 'Half of the advice is forgotten at the door.',
      idea: 'Hand over three lines: what it is, what to do, when to come back.',
    },
    'Get better': {
      does: 'Fetches the medicine around the corner and sleeps through.',
      meets: { pill: 'Pharmacy', bed: 'Rest' },
      feels: 0,
      hinders: 'Nobody learns whether it has helped.',
      idea: 'Ask after a week, with one question.',
    },
  },
  holiday: {
    Dream: {
      does: 'Looks at pictures of islands in February, while it rains.',
      meets: { photo: 'Pictures', users: 'Family' },
      feels: 0,
      hinders: 'One wants mountains, two want the sea, and the dog wants both.',
      idea: 'Let a family vote on five places.',
    },
    Book: {
      does: 'Finds a house for six, and looks away for a moment.',
      meets: { world: 'Web site', 'credit-card': 'Deposit' },
      feels: 2,
      hinders: 'The price has risen when the page comes back.',
      idea: 'Keep a price for a day.',
    },
    Travel: {
      does: 'Leaves at five in the morning with four bags and one child asleep.',
      meets: { luggage: 'Bags', 'plane-departure': 'Flight' },
      feels: 3,
      hinders: 'The flight is two hours late, and the key is handed over until six.',
      idea: 'Follow the flight, and leave the key in a safe with a code.',
    },
    Stay: {
      does: 'Swims before breakfast, and finds the bakery without a map.',
      meets: { beach: 'Beach', 'map-pin': 'Village' },
      feels: 0,
      hinders: 'On the third day it rains, and the only game lacks its dice.',
      idea: 'A list of what to do when it rains, written by the neighbours.',
    },
    Remember: {
      does: 'Shows the pictures to the grandparents and looks up next year’s dates.',
      meets: { camera: 'Photographs', star: 'Review' },
      feels: 1,
      hinders: 'The request for a review comes while the bags are still packed.',
      idea: 'Write after two weeks, with a picture of the house and the free weeks.',
    },
  },
  support: {
    'Something fails': {
      does: 'Wants to join a call at nine, and the router blinks red.',
      meets: { wifi: 'Router', 'device-laptop': 'Computer' },
      feels: 3,
      hinders: 'The help pages are online.',
      idea: 'Print the three lights and what they mean on the router.',
    },
    Call: {
      does: 'Dials the number on the bill and presses 2, then 4, then 1.',
      meets: { phone: 'Hotline', receipt: 'Customer number' },
      feels: 3,
      hinders: 'Twenty minutes of music, and the number has fourteen digits.',
      idea: 'Know callers by their telephone, and say how long it takes.',
    },
    Explain: {
      does: 'Describes the red light to somebody friendly, who asks the right question.',
      meets: { headset: 'Support', 'message-circle': 'Questions' },
      feels: 1,
      hinders: 'After a transfer the story begins anew.',
      idea: 'Hand the notes over with the call.',
    },
    Repair: {
      does: 'Holds a button for ten seconds, and counts aloud.',
      meets: { tool: 'Instructions', check: 'Green light' },
      feels: 0,
      hinders: 'Nobody says why it happened.',
      idea: 'Send the steps and the reason as a message.',
    },
    Afterwards: {
      does: 'Gets a survey with nineteen questions, and closes it.',
      meets: { mail: 'Survey', 'thumb-up': 'Answer' },
      feels: 2,
      hinders: 'The survey takes longer than the repair.',
      idea: 'Ask one thing: does it still work?',
    },
  },
  moving: {
    Decide: {
      does: 'Signs for a flat with a balcony, and counts the books.',
      meets: { key: 'New flat', calendar: 'Date' },
      feels: 0,
      hinders: 'There are six weeks, and two leases in one of them.',
      idea: 'Give people a calendar of all that has to be done until the day.',
    },
    Prepare: {
      does: 'Asks three movers for a price and saves boxes from the supermarket.',
      meets: { phone: 'Movers', box: 'Boxes' },
      feels: 2,
      hinders: 'Every mover wants to come and look first.',
      idea: 'Make an offer from a film of the rooms.',
    },
    Pack: {
      does: 'Packs the kitchen at midnight and needs the scissors, which are packed.',
      meets: { package: 'Boxes', clock: 'Midnight' },
      feels: 3,
      hinders: 'By the last evening nobody writes on the boxes any more.',
      idea: 'Bring labels for each room, and one box for the first night.',
    },
    Move: {
      does: 'Carries plants while four people carry everything else, in the rain.',
      meets: { truck: 'Lorry', users: 'Helpers' },
      feels: 2,
      hinders: 'The sofa does not go round the corner on the second floor.',
      idea: 'Measure the stairs beforehand.',
    },
    Arrive: {
      does: 'Eats pizza on the floor and hears the new street for the first time.',
      meets: { home: 'Home', bulb: 'Light' },
      feels: 0,
      hinders: 'The letters still go to the old address.',
      idea: 'Change the address everywhere with one form.',
    },
  },
};

/**
 * Looks a template up by name and gives back a journey built from its stages. For `purchase` the
 * steps are Discover, Compare, Pay, Wait and Enjoy, in the order they are written. Discover's
 * `meets` goes from `{ search: 'Search', 'message-circle': 'Friend' }` to two entries, the first
 * being `{ icon: 'search', label: 'Search' }`. The name must be a key of the table: for any other
 * value the lookup gives undefined and `Object.entries` throws, so a name that comes from outside
 * the type system has to be checked before the call.
 */
export function journeyFrom(name: TemplateName): Journey {
  // Stage names and icons are object keys here, which sets two rules for new templates. A stage
  // name can occur once in a template and an icon once in a stage, since a second one would
  // replace the first. Keys also keep their written order only while they don't look like whole
  // numbers: a stage called `2` would come before all the named ones. `meets` is taken out of the
  // rest so that its list form can replace the map, while `does`, `feels`, `hinders` and `idea`
  // pass through unchanged.
  const steps = Object.entries(templates[name]).map(([stage, { meets, ...step }]) => ({
    ...step,
    stage,
    meets: Object.entries(meets).map(([icon, label]) => ({ icon, label })),
  }));
  // The steps are new objects with new `meets` lists on each call, so work on them leaves the
  // table as it was, and the same template can be used again for another map. What `journeyOf`
  // makes of them is returned as it is.
  return journeyOf(steps);
}
