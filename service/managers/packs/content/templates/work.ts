/*
 * Builds six sample sheets: two desktop windows, two business screens, an invoice and a persona,
 * each as a list of pieces at fixed pixel positions. The default export names one function per
 * sheet, and each makes its own Kit, so colours and corner radius stay within that sheet. The two
 * desktop windows begin with windowOf, which takes the caller's kit and draws the frame that their
 * own pieces are then laid on. Rows are kept as texts with bars or as small tuples, drawn around
 * the origin by a local helper and then spread out. Figures such as totals and counts are typed in
 * and not computed, so related texts have to be changed together.
 */
import type { StartingTemplate } from '../index.ts';
import { bold, centredText, Kit, right, signals } from '../kit.ts';
import { at, type Pieces, spreadAcross, spreadDown } from '../pieces.ts';

/**
 * The id is what tells the entries apart, and pieces is the function, not its result: the drawing
 * happens when somebody calls it. The functions stand further down and are hoisted, which is why
 * they have to stay function declarations.
 */
export default [
  {
    id: 'mail-client',
    name: 'Mail client',
    type: 'desktopapps',
    pieces: mail,
    description: 'A desktop window for mac or windows in three panes: folders, messages and reading.',
  },
  {
    id: 'file-manager',
    name: 'File manager',
    type: 'desktopapps',
    pieces: files,
    description: 'A desktop window for mac or windows with folders, recent files and storage.',
  },
  {
    id: 'sales-pipeline',
    name: 'Sales pipeline',
    type: 'enterprise',
    pieces: sales,
    description: 'A dashboard of deals with figures, filters and a long table.',
  },
  {
    id: 'team-security',
    name: 'Team and security',
    type: 'enterprise',
    pieces: security,
    description: 'Administration: members, roles and the rules for signing in.',
  },
  { id: 'invoice', name: 'Invoice', type: 'other', pieces: invoice, description: 'A printed invoice with addresses, items and totals.' },
  {
    id: 'user-persona',
    name: 'User persona',
    type: 'other',
    pieces: persona,
    description: 'One sheet on whom you design for: goals, frustrations and habits.',
  },
] satisfies StartingTemplate[];

/**
 * Frame for the desktop templates, 1200 by 750. It has to come first in the caller's list, because
 * its boxes are the ground for all that follows, and the caller's own kit is passed in so that the
 * frame uses the same look.
 */
function windowOf(kit: Kit, title: string): Pieces {
  // Boxes of 12 with a radius of 6 come out as circles, here at 18, 38 and 58. The white panel
  // runs from 220 to 1192 and from 44 to 742, which leaves an edge of 8 at the right and at the
  // bottom; the strip left of 220 is for the caller's menu. The title box, 400 wide from 400, is
  // centred in the 1200.
  return [
    kit.box([0, 0, 1200, 750], kit.look.wash, 12, '#CDD3DC'),
    at(
      18,
      16,
      spreadAcross(20, ['#F0655B', '#F4BE4F', '#5FC454'], (colour) => kit.box([0, 0, 12, 12], colour, 6)),
    ),
    [kit.note(title, [400, 13, 400], 14, { ...bold, ...centredText }), kit.box([220, 44, 972, 698], '#FFFFFF', 8, kit.look.line)],
  ];
}

function mail(): Pieces {
  const kit = new Kit();
  // Sender, subject and time, newest first. The first row is the one shown as open, so its sender,
  // subject and time have to agree with the heading and the person in the reading pane, which are
  // typed there again.
  const messages = [
    'Lena Fischer|Notes from the workshop|09:12',
    'Tomas Reyes|Budget for the third quarter|08:40',
    'Priya Nair|Re: New checkout steps|Mon',
    'Jon Berg|Lunch on Thursday?|Mon',
    'Ada Park|Release notes to read|Sun',
    'Sam Whitlock|Your trip to Lisbon|Fri',
    'Noor Haddad|Three candidates|Fri',
    'Eli Moreau|Photos of the new office|Thu',
  ];
  // Draws one row of the list, 324 wide and 68 high. Only the first gets the tinted ground; the
  // empty list stands for no piece in the other rows, which keeps the shape of the result the
  // same.
  const message = (entry: string, index: number) => {
    const [name = '', subject = '', time = ''] = entry.split('|');
    return [
      index === 0 ? kit.box([0, 0, 324, 68], kit.look.tint) : [],
      at(12, 16, kit.person(name, subject, 250)),
      kit.note(time, [262, 16, 50], 12, right),
    ];
  };
  // One text with its own breaks, set at a fixed place. The attachment card stands at 510 whatever
  // the length of this text, so a longer letter would run into it.
  const letter =
    'Hello Maya,<br><br>Thank you for a good day. We agreed on three things:<br><br>1. The checkout gets two steps instead of four.<br>2. Guests can pay without an account.<br>3. We test both with customers in May.<br><br>The pictures of the wall are attached.<br><br>Lena';
  // The rule at 568 is given a width of 1 and a height of 698, which makes it the upright line
  // between list and reading pane, exactly as high as the white panel. Eight messages 76 apart
  // from 106 end at 106 + 532 + 68 = 706, still inside the panel that ends at 742; a ninth would
  // end at 782.
  return [
    windowOf(kit, 'Inbox'),
    kit.button('Write', [16, 52, 188, 40]),
    at(16, 108, kit.menu(['inbox Inbox', 'star Starred', 'send Sent', 'file Drafts', 'archive Archive', 'trash Trash'], 188)),
    [kit.input('Search mail', [232, 56, 324, 38], 'search'), at(232, 106, spreadDown(76, messages, message)), kit.rule(568, 44, 1, 698)],
    at(
      600,
      66,
      spreadAcross(40, ['arrow-back-up', 'arrow-forward-up', 'archive', 'trash'], (name) => kit.icon(name, 0, 0)),
    ),
    [
      kit.rule(568, 106, 624),
      kit.text('Notes from the workshop', [600, 128, 540], 26, bold),
      at(600, 180, kit.person('Lena Fischer', 'To you, today at 09:12', 400)),
    ],
    kit.text(letter, [600, 244, 560], 16),
    [kit.card([600, 510, 270, 68]), at(612, 522, kit.row('photo wall.zip|12 pictures, 18 MB', 246))],
    [kit.input('Reply to Lena', [600, 678, 460, 40]), kit.button('Send', [1072, 678, 92, 40])],
  ];
}

function files(): Pieces {
  const kit = new Kit({ accent: '#C2700A', tint: '#FDF0D9' });
  // An entry is name and number of files, so 'Brand|48' is drawn as Brand with '48 files' below
  // it. The number goes straight into the text and has no default, so each entry needs one.
  const folder = (entry: string) => [
    [kit.card([0, 0, 215, 128]), kit.badge('folder', [16, 16, 48, 48])],
    [kit.text(entry.split('|')[0] ?? '', [16, 74, 180], 16, bold), kit.note(`${entry.split('|')[1]} files`, [16, 97, 180])],
  ];
  // One field for each column of the table below, in the order name, owner, change and size. The
  // owner is written with an @ in front, as in the other tables with people.
  const recent = [
    'Roadmap.pdf|@Lena Fischer|Today|2.4 MB',
    'Price list.csv|@Tomas Reyes|Today|86 KB',
    'Home page.png|@Priya Nair|Yesterday|5.1 MB',
    'Interview 4.mp4|@Jon Berg|Monday|412 MB',
    'Contract.pdf|@Ada Park|8 March|640 KB',
    'Logo.svg|@Priya Nair|2 March|12 KB',
    'Budget.csv|@Tomas Reyes|1 March|48 KB',
  ];
  // The storage bar and its caption are two separate values that have to agree: 328 of 512 is
  // 64.06 per cent, hence the 64. Four folders of 215, set 231 apart from 252, end at 1160, which
  // is also where the button for a new folder ends (1048 + 112).
  return [
    windowOf(kit, 'Documents'),
    at(
      16,
      56,
      kit.menu(['clock Recent', 'folder Documents', 'download Downloads', 'photo Pictures', 'users Shared', 'trash Trash'], 188, 1),
    ),
    [kit.text('Storage', [24, 660, 170], 14, bold), kit.progress(64, [24, 688, 172, 6]), kit.note('328 of 512 GB', [24, 704, 170], 12)],
    [
      kit.text('Documents', [252, 70, 300], 26, bold),
      kit.input('Search', [796, 68, 240, 40], 'search'),
      kit.button('New folder', [1048, 68, 112, 40]),
    ],
    at(252, 136, spreadAcross(231, ['Brand|48', 'Research|126', 'Contracts|31', 'Finance|74'], folder)),
    kit.text('Recent files', [252, 294, 300], 17, bold),
    at(252, 332, kit.table({ Name: 320, Owner: 280, Changed: 180, Size: 108 }, recent)),
  ];
}

function sales(): Pieces {
  const kit = new Kit({ accent: '#1D5C8F', tint: '#E0EEF9', radius: 6 });
  // Kept as tuples by as const, so that the callback below can take label, value and change as
  // strings without defaults.
  const figures = [
    ['Open deals', '€1.92M', '+9%'],
    ['Won this quarter', '€640K', '+21%'],
    ['Days to close', '34', '-3%'],
  ] as const;
  // Account, owner, stage, value and closing date, in the order of the table's columns. The stage
  // carries a word before the colon, good, warn or bad, besides the text to show. The line under
  // the table says '1 to 8 of 64' as fixed text, so it has to follow the number of rows here.
  const deals = [
    'Alder Logistics|@Lena Fischer|good:Won|€184,000|4 April',
    'Brightwater Clinics|@Tomas Reyes|warn:Proposal|€96,500|18 April',
    'Corvid Energy|@Priya Nair|warn:In talks|€310,000|30 April',
    'Delta Foods|@Jon Berg|good:Won|€58,200|2 April',
    'Eastgate Schools|@Ada Park|bad:At risk|€127,000|12 May',
    'Fjord Marine|@Priya Nair|warn:Proposal|€74,900|20 May',
    'Granite Works|@Lena Fischer|warn:In talks|€221,000|3 June',
    'Harbour Hotels|@Jon Berg|bad:At risk|€45,000|9 June',
  ];
  // Search field and filters share the grid of the figures: those are 321 wide and 337 apart, so
  // the second starts at 252 + 337 = 589, where the filter buttons begin. In the row of pages the
  // index 0 counts as false, so the first button gets 'main' and the others 'plain'. The last one
  // ends at 1080 + 132 + 36 = 1248, the right edge of the screen's content.
  return [
    kit.box([0, 0, 1280, 800], kit.look.wash, 0, kit.look.line),
    kit.sidebar(
      'Ledgerly',
      'briefcase',
      ['home Home', 'target Deals', 'building Accounts', 'address-book Contacts', 'chart-bar Forecast', 'settings Settings'],
      800,
      1,
    ),
    [
      kit.text('Deals', [252, 26, 300], 26, bold),
      kit.button('Import', [1026, 24, 100, 40], 'plain'),
      kit.button('New deal', [1138, 24, 110, 40]),
    ],
    at(
      252,
      88,
      spreadAcross(337, figures, ([label, value, change]) => kit.figure(label, value, change, 321)),
    ),
    kit.input('Search deals', [252, 222, 321, 40], 'search'),
    at(
      589,
      222,
      spreadAcross(132, ['All owners', 'All stages', 'This quarter'], (name) => kit.button(name, [0, 0, 120, 40], 'plain')),
    ),
    at(252, 280, kit.table({ Account: 270, Owner: 250, Stage: 180, Value: 156, Closes: 120 }, deals)),
    kit.note('1 to 8 of 64', [252, 734, 200], 14),
    at(
      1080,
      724,
      spreadAcross(44, ['1', '2', '3', '4'], (page, index) => kit.button(page, [0, 0, 36, 36], index ? 'plain' : 'main')),
    ),
  ];
}

function security(): Pieces {
  const kit = new Kit({ accent: '#4338CA', tint: '#E7E6FB', radius: 6 });
  const rules = [
    'Single sign-on|Members sign in with your identity provider.',
    'Two-step sign-in|A code is needed beside the password.',
    'Public links|Anybody with a link may view a document.',
  ];
  // Draws one row of the card. The dividing line lies at the top of a row, so the first row leaves
  // it out, else it would lie on the card's upper edge. With index < 2 the first two rules are
  // switched on and the third is off, so the order of the rules decides their state.
  const rule = (entry: string, index: number) => [
    index ? kit.rule(0, 0, 996) : [],
    [
      kit.text(entry.split('|')[0] ?? '', [20, 16, 600], 15, bold),
      kit.note(entry.split('|')[1] ?? '', [20, 38, 600]),
      kit.toggle(932, 24, index < 2),
    ],
  ];
  const members = [
    '@Maya Okafor|maya@example.com|Owner|good:Active',
    '@Lena Fischer|lena@example.com|Administrator|good:Active',
    '@Tomas Reyes|tomas@example.com|Member|good:Active',
    '@Priya Nair|priya@example.com|Member|warn:Invited',
    '@Jon Berg|jon@example.com|Guest|bad:Suspended',
    '@Ada Park|ada@example.com|Member|good:Active',
  ];
  // The card for the rules is exactly as high as its rows: three times 72 is 216. Another rule
  // needs 72 more here and the members moved down by as much. The column widths of the table add
  // up to 976, which is 20 less than the 996 of the card.
  return [
    kit.box([0, 0, 1280, 800], kit.look.wash, 0, kit.look.line),
    kit.sidebar(
      'Console',
      'shield-lock',
      ['building Company', 'users Team', 'credit-card Billing', 'plug Connections', 'list-details Audit log'],
      800,
      1,
    ),
    [
      kit.text('Team and security', [252, 26, 400], 26, bold),
      kit.note('Who belongs to your company, and how they sign in.', [252, 64, 600], 14),
    ],
    [kit.card([252, 112, 996, 216]), at(252, 112, spreadDown(72, rules, rule))],
    [
      kit.text('Members', [252, 376, 300], 18, bold),
      kit.input('Find a member', [876, 366, 240, 40], 'search'),
      kit.button('Invite', [1128, 366, 120, 40]),
    ],
    at(252, 424, kit.table({ Name: 290, Email: 320, Role: 226, Status: 140 }, members)),
  ];
}

function invoice(): Pieces {
  const kit = new Kit({ accent: '#0E8577', tint: '#DDF3F0' });
  // The amounts are typed in and have to agree with each other and with the sums further down: 24
  // × 90 = 2,160, 40 × 90 = 3,600, 18 × 90 = 1,620, and with 820 for the workshop that makes the
  // subtotal of 8,200.
  const items = [
    'Research and interviews|24 h|€90|€2,160',
    'Wireframes|40 h|€90|€3,600',
    'Prototype|18 h|€90|€1,620',
    'Workshop|1 day|€820|€820',
  ];
  // Both helpers draw around the origin and leave the place to at or spreadDown. The lines of an
  // address are one text with breaks, so the three blocks can differ in length without more
  // pieces.
  const address = (title: string, lines: string) => [kit.note(title, [0, 0, 200], 12, bold), kit.text(lines, [0, 22, 200], 15)];
  // The parameter is a plain array and not a tuple, so either half may be undefined for the type
  // checker; the defaults settle that.
  const sum = ([label, value]: string[]) => [kit.note(label ?? '', [0, 0, 120], 15), kit.text(value ?? '', [120, 0, 120], 15, right)];
  // Tax is 20% of 8,200, so 1,640, and both together give the 9,840 to pay; a changed item means
  // changing all three. The numbers share a right edge at 644: the sums end at 404 + 120 + 120,
  // the amount to pay at 504 + 140, and the table at 56 + 588.
  return [
    kit.box([0, 0, 720, 900], '#FFFFFF', 0, kit.look.line),
    [
      kit.badge('leaf', [56, 56, 48, 48], '#FFFFFF', kit.look.accent),
      kit.text('Fern Studio', [118, 65, 240], 22, bold),
      kit.text('Invoice', [424, 54, 240], 38, { ...bold, ...right }),
    ],
    at(56, 164, address('FROM', 'Fern Studio<br>12 Garden Row<br>Bristol')),
    at(272, 164, address('TO', 'Alder Logistics<br>80 Harbour Street<br>Leeds')),
    at(488, 164, address('DETAILS', 'Number 0142<br>Issued 3 April<br>Due 3 May')),
    at(56, 300, kit.table({ Item: 290, Amount: 110, Rate: 98, Total: 90 }, items)),
    at(
      404,
      560,
      spreadDown(
        32,
        [
          ['Subtotal', '€8,200'],
          ['Tax, 20%', '€1,640'],
        ],
        sum,
      ),
    ),
    [
      kit.box([384, 632, 280, 56], kit.look.tint),
      kit.text('To pay', [404, 648, 100], 18, bold),
      kit.text('€9,840', [504, 644, 140], 24, { ...bold, ...right }),
    ],
    [
      kit.rule(56, 788, 608),
      kit.note('Please pay within 30 days and name the number of this invoice.<br>Thank you for working with us.', [56, 808, 608], 14),
    ],
  ];
}

function persona(): Pieces {
  const kit = new Kit({ accent: '#C0397A', tint: '#FBE7F1' });
  // One card with a bullet for each part of lines. The pair is colour and fill, in that order: the
  // badge takes both, the bullets only the colour. Texts start at 90 and go down by 46, so three
  // stand at 90, 136 and 182; a fourth at 228 would no longer fit in the height of 240.
  const list = (title: string, icon: string, [colour, fill]: readonly string[], lines: string) => [
    [kit.card([0, 0, 372, 240]), kit.badge(icon, [24, 24, 40, 40], colour, fill), kit.text(title, [78, 31, 240], 20, bold)],
    spreadDown(46, lines.split('|'), (line) => [kit.icon('point', 24, 92, 18, colour), kit.text(line, [50, 90, 306], 16)]),
  ];
  // The share is passed on as the filling of the bar, on the same scale as the storage bar of the
  // file manager, where 64 stands for 64 per cent.
  const habit = ([name, share]: readonly [string, number]) => [kit.text(name, [0, 0, 180], 16), kit.progress(share, [190, 7, 530, 8])];
  // Everything about the person is centred on x = 200, the middle of the tinted panel (32 + 168):
  // the picture of 140 starts at 130 and the texts of 304 at 48. The habits need as const, since
  // habit asks for pairs of a string and a number, and a plain literal would be read as arrays
  // that mix the two.
  return [
    [kit.box([0, 0, 1200, 750], '#FFFFFF', 0, kit.look.line), kit.box([32, 32, 336, 686], kit.look.tint, 16)],
    [
      kit.avatar('Noor Haddad', 130, 80, 140),
      kit.text('Noor Haddad', [48, 240, 304], 28, { ...bold, ...centredText }),
      kit.note('Runs a bakery with two shops', [48, 282, 304], 16, centredText),
    ],
    at(
      72,
      360,
      spreadDown(
        52,
        [
          ['cake', '38 years old'],
          ['map-pin', 'Lives in Lyon'],
          ['users', 'Leads eleven people'],
          ['device-mobile', 'Works from her phone'],
        ],
        ([icon = '', text = '']) => [kit.icon(icon, 0, 0, 22, kit.look.accent), kit.text(text, [36, 0, 230], 17)],
      ),
    ),
    kit.text('“I want to see tomorrow’s orders<br>before I lock the door tonight.”', [400, 48, 768], 34, bold),
    at(400, 180, list('Goals', 'target', signals.good, 'Throw less bread away|Plan shifts a week ahead|Open a third shop')),
    at(
      796,
      180,
      list('Frustrations', 'mood-sad', signals.bad, 'Orders arrive in five places|Tools that need a laptop|Numbers that come too late'),
    ),
    [kit.card([400, 444, 768, 274]), kit.text('Habits', [424, 468, 300], 20, bold)],
    at(
      424,
      522,
      spreadDown(
        46,
        [
          ['Uses her phone', 92],
          ['Asks other owners', 74],
          ['Tries new tools', 46],
          ['Reads manuals', 14],
        ] as const,
        habit,
      ),
    ),
  ];
}
