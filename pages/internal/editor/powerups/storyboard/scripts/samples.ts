/**
 * Holds ready-made scripts as plain data, each with a label and a line about it. The tests read
 * every content without a format or a file name, so the text alone must lead to the right reader:
 * the screenplay by its headings and title lines, the FDX text by its first characters, the plain
 * texts by the look of their lines. Each must also give more than two frames. The FDX sample has
 * just three scene headings, so it cannot spare one.
 */
interface Sample {
  /**
   * A label, which need not resemble the key. The key does matter: where it begins with
   * "plainText", the tests look in it for the detected layout, without the "ed" or "red" at its
   * end. So "timestamped" is looked up as "timestamp" and "numbered" as "numbe". A new plain text
   * sample needs a key that contains its layout in this way.
   */
  readonly name: string;
  /**
   * Tells what the reader makes of the lines, so it has to change along with the content. In the
   * short story the first line of each paragraph becomes a title, and all five are shorter than 50
   * characters, so none is cut. In the shot list the line above number 1 gets no frame, whereas
   * the sentence above "Scene 1" in the scene notes gets one of its own, titled "Opening".
   */
  readonly description: string;
  /**
   * Small edits can tip the layout. The shot list has 13 lines that are not empty, and its 7
   * numbered ones exceed the limit of 0.3 × 13 = 3.9. The conversation has 8 speeches in 10 lines,
   * where more than 2 are needed. The scene notes have 5 headings, where 3 would do. The short
   * story has 5 empty lines among 15, counting the one after the last line break, and so has more
   * than the tenth that paragraphs require.
   */
  readonly content: string;
}

/** A short story for each form that a script can have. */
export const samples: Readonly<Record<string, Sample>> = {
  fountain: {
    name: 'Screenplay',
    description: 'Fountain: scenes, action and dialogue',
    content: `Title: The Last Ferry
Author: Ines Marlow
Draft date: 3 May 2026

EXT. HARBOR - DUSK #1#

Rain. A small ferry rocks at the pier, its engine running. One lamp burns.

EXT. QUAY - DUSK #2#

MARA (30), soaked, runs between the crates with a birdcage under her coat.

MARA
Wait! Please wait!

EXT. PIER - DUSK #3#

OTTO, the ferryman, does not look up from his rope.

OTTO
(dryly)
The timetable does not wait.

He waits.

INT. FERRY, CABIN - NIGHT #4#

The cage stands on the table. It is empty, its little door open.

OTTO
You ran for that?

MARA
She always comes back to it.

[[The bird should be heard before it is seen.]]

EXT. OPEN SEA - NIGHT #5#

The ferry is one small light between black waves.

INT. FERRY, CABIN - NIGHT #6#

A tap on the glass. Both turn.

EXT. FERRY, DECK - NIGHT #7#

A yellow canary sits on the railing, shaking the rain from its wings.

OTTO
Well. She has a ticket.

INT. WHEELHOUSE - NIGHT #8#

Otto turns the wheel by a hand's breadth, out of the wind.

EXT. FERRY, DECK - LATER #9#

Mara holds up the open cage. The canary looks at it, and at the sky.

MARA (CONT'D)
It's all right. You choose.

CUT TO:

EXT. ISLAND - DAWN #10#

The ferry lands. Mara walks up the hill with an empty cage. Above her, the canary flies ahead.

EXT. PIER - DAWN #11#

Otto looks at his watch. Two hours late. He winds it back.
`,
  },
  plainTextNumbered: {
    name: 'Shot list',
    description: 'A numbered line for each shot',
    content: `How to save a sourdough

1. Close-up: a gray, sunken starter in a jar
Nobody has fed it for three weeks.
2. Two hands pour off the dark liquid
The smell makes the baker step back.
3. A spoonful of starter falls into a clean jar
4. Flour and warm water follow
Slow motion, backlight, dust in the air.
5. Time lapse: the first bubbles rise
The clock on the wall runs through a whole night.
6. The jar overflows onto the counter
The baker laughs and runs for a cloth.
7. Wide shot: a golden loaf on the table, with steam
`,
  },
  plainTextParagraph: {
    name: 'Short story',
    description: 'Paragraphs, each with a first line as its title',
    content: `The lighthouse goes dark
For the first time in ninety years no beam crosses the bay. In the village, one window after another lights up.

Nora climbs the stairs
She counts them, as her grandfather did. At step 112 she hears somebody breathing above her.

A boy and a lamp
He sits among brass and glass, with a screwdriver in his hand. "I wanted to see how it works," he says.

They put it together
Lens by lens, until midnight. Out at sea a horn sounds, then another.

The beam comes back
It is a little crooked. All ships find their way home, and nobody ever has it straightened.
`,
  },
  plainTextDialogue: {
    name: 'Conversation',
    description: 'Who says what, line by line',
    content: `Grandma: Is this thing on?
Leo: You have to hold it farther away. I only see your ear.
Grandma: That is my good ear. Say something nice to it.
Leo: Happy birthday!
She puts the phone against the cake. Now he sees candles, very close.
Grandma: Can you smell it?
Leo: It doesn't work like that, Grandma.
Grandma: Then blow.
He blows. On her side, somebody has opened a window. All candles go out.
Grandma: See? It does work like that.
`,
  },
  plainTextTimestamped: {
    name: 'Film with time codes',
    description: 'A time at the beginning of each shot',
    content: `00:00 Black. The sound of a bicycle bell.
00:03 A red bicycle leans against a wall, with a "For sale" sign
00:07 People pass: boots, high heels, a dog
The sign gets wet, and its ink begins to run.
00:12 A girl stops. Only her sneakers can be seen.
00:15 Her hand counts coins on the saddle
00:19 The owner takes the sign away, and pushes the coins back to her
00:24 She rides off, wobbling, out of the picture
00:28 Title: "Pass it on"
`,
  },
  plainTextScenes: {
    name: 'Scene notes',
    description: 'Headings, with what happens below them',
    content: `A robot that waters plants, and the first one it loses.

Scene 1: The greenhouse
Pip rolls between the rows. Each plant gets its water, and a name.
Scene 2: The corner behind the door
A fern that nobody has told him about. It is brown, and still.
Scene 3: The library
Pip reads all night. Page after page glows on his dark face.
Scene 4: The corner again
He opens a blind. A narrow strip of sun falls on the pot.
Scene 5: Spring
One green curl. Pip gives it his own name.
`,
  },
  fdx: {
    name: 'Final Draft',
    description: 'FDX: the file of a screenwriting program',
    content: `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<FinalDraft DocumentType="Script" Template="No" Version="1">
  <Content>
    <Paragraph Number="1" Type="Scene Heading"><Text>INT. NIGHT TRAIN - NIGHT</Text></Paragraph>
    <Paragraph Type="Action"><Text>An empty dining car. VERA, a conductor, sets two cups on a table.</Text></Paragraph>
    <Paragraph Type="Character"><Text>VERA</Text></Paragraph>
    <Paragraph Type="Parenthetical"><Text>(to nobody)</Text></Paragraph>
    <Paragraph Type="Dialogue"><Text>Eleven forty. You are late.</Text></Paragraph>
    <Paragraph Number="2" Type="Scene Heading"><Text>EXT. SMALL STATION - NIGHT</Text></Paragraph>
    <Paragraph Type="Action"><Text>The train stops where no stop is planned. An old man in a uniform of another time gets on.</Text></Paragraph>
    <Paragraph Number="3" Type="Scene Heading"><Text>INT. NIGHT TRAIN - LATER</Text></Paragraph>
    <Paragraph Type="Action"><Text>They drink without a word. His cup stays full.</Text></Paragraph>
    <Paragraph Type="Character"><Text>OLD MAN</Text></Paragraph>
    <Paragraph Type="Dialogue"><Text>Same time next year?</Text></Paragraph>
    <Paragraph Type="Character"><Text>VERA</Text></Paragraph>
    <Paragraph Type="Dialogue"><Text>The timetable says so.</Text></Paragraph>
    <Paragraph Type="Transition"><Text>FADE OUT.</Text></Paragraph>
  </Content>
  <TitlePage>
    <Content>
      <Paragraph Type="Title"><Text>The </Text><Text>Unplanned Stop</Text></Paragraph>
    </Content>
  </TitlePage>
</FinalDraft>
`,
  },
};
