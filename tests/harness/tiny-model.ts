// A language model of random weights: one layer, a token for each ASCII character, 300 KB in the format GGUF. A real runtime loads it and
// answers by any JSON schema within some 50 ms. What it says means nothing.

const [width, heads] = [64, 2];
/**
 * Each byte is named by two upper-case hex digits, so byte 10 is written with 0x0A.
 */
const bytes = Array.from({ length: 256 }, (_, byte) => `<0x${byte.toString(16).toUpperCase().padStart(2, '0')}>`);
const letters = ['▁', ...Array.from({ length: 94 }, (_, index) => String.fromCharCode(33 + index))];
/**
 * The place of a token is its id: the special ones are 0 to 2, the bytes 3 to 258, and the letters
 * begin at 259, which makes "a" (code 97) number 324 of 354 tokens. The kinds, the biases and the
 * three ids among the fields count on this order.
 */
const tokens = ['<unk>', '<s>', '</s>', ...bytes, ...letters];
const kinds = tokens.map((_, index) => (index === 0 ? 2 : index < 3 ? 3 : index < 259 ? 6 : 1));

/** How gladly it writes a token: never bytes, gladly letters and what ends a text, a list or an object. No "e", which makes huge numbers. */
function bias(token: number): number {
  // Token 2 is let through because it ends a text; it matches none of the patterns below and so
  // gets -1.
  if (token < 259 && token !== 2) return -30;
  if (/^e$/i.test(tokens[token] ?? '')) return -4;
  return tokens[token] === '"' ? 1.4 : /^[a-z\d▁\]}]$/.test(tokens[token] ?? '') ? 1 : -1;
}

/**
 * Each message ends with the text of token 2, the same one that the fields name as the end, and
 * the prompt closes with the mark of the assistant.
 */
const template =
  "{% for m in messages %}<|{{ m['role'] }}|>{{ m['content'] }}</s>{% endfor %}{% if add_generation_prompt %}<|assistant|>{% endif %}";

/**
 * Joins the fields, the heads of the tables and their numbers into one buffer. The seed is fixed,
 * so each call gives the same bytes.
 */
export function writeTinyModel(): Buffer {
  const fields = [
    field('general.architecture', text('llama'), 8),
    field('llama.context_length', whole(8192), 4),
    field('llama.embedding_length', whole(width), 4),
    field('llama.block_count', whole(1), 4),
    field('llama.feed_forward_length', whole(width), 4),
    field('llama.attention.head_count', whole(heads), 4),
    field('llama.attention.layer_norm_rms_epsilon', part(1e-5), 6),
    field('llama.rope.dimension_count', whole(width / heads), 4),
    field('llama.vocab_size', whole(tokens.length), 4),
    field('tokenizer.ggml.model', text('llama'), 8),
    list('tokenizer.ggml.tokens', tokens.map(text), 8),
    list(
      'tokenizer.ggml.scores',
      tokens.map(() => part(0)),
      6,
    ),
    list('tokenizer.ggml.token_type', kinds.map(whole), 5),
    field('tokenizer.ggml.bos_token_id', whole(1), 4),
    field('tokenizer.ggml.eos_token_id', whole(2), 4),
    field('tokenizer.ggml.unknown_token_id', whole(0), 4),
    field('tokenizer.chat_template', text(template), 8),
  ];
  const weights = weightsOf();
  let offset = 0;
  // A head tells where the numbers of its table begin, counted from the first table. The first has
  // 354 rows of 64 numbers of 4 bytes, so the second begins at 90624.
  const headsOfTables = weights.map(([name, columns, rows, data]) => {
    const sizes = rows ? [columns, rows] : [columns];
    const head = Buffer.concat([text(name), whole(sizes.length), ...sizes.map(long), whole(0), long(offset)]);
    offset += data.length;
    return head;
  });
  const start = Buffer.concat([Buffer.from('GGUF'), whole(3), long(weights.length), long(fields.length), ...fields, ...headsOfTables]);
  // Zeros fill the start up to a multiple of 32: after 100 bytes come 28. The tables need none
  // between them, as each is a multiple of 256 bytes long.
  return Buffer.concat([start, Buffer.alloc(-start.length & 31), ...weights.map(([, , , data]) => data)]);
}

type Weight = (row: number, column: number) => number;

function weightsOf(): [name: string, columns: number, rows: number, data: Buffer][] {
  let seed = 7;
  // Gives numbers from -0.25 up to but not including 0.25. From seed 7 the first is about 0.0485.
  // The order of the tables decides which weight gets which number.
  const random = () => {
    seed = (seed * 1103515245 + 12345) % 2147483648;
    return (seed / 2147483648 - 0.5) / 2;
  };
  // The first number of the state stays 4, so the first weight of a token is its bias.
  const still: Weight = (row) => (row === 0 ? 0 : random());
  const tables: [name: string, weight: Weight, rows: number][] = [
    ['token_embd.weight', (_row, column) => (column === 0 ? 4 : random()), tokens.length],
    ['output.weight', (row, column) => (column === 0 ? bias(row) : random()), tokens.length],
    ...['output_norm', 'blk.0.attn_norm', 'blk.0.ffn_norm'].map((name): [string, Weight, number] => [`${name}.weight`, () => 1, 0]),
    ...['attn_q', 'attn_k', 'attn_v', 'ffn_gate', 'ffn_up'].map((name): [string, Weight, number] => [
      `blk.0.${name}.weight`,
      random,
      width,
    ]),
    ...['attn_output', 'ffn_down'].map((name): [string, Weight, number] => [`blk.0.${name}.weight`, still, width]),
  ];
  return tables.map(([name, weight, rows]) => {
    // Numbers go row by row, so index 130 is row 2, column 2. A table with 0 rows has one
    // dimension, yet still holds one row of numbers.
    const numbers = Array.from({ length: width * (rows || 1) }, (_, index) => part(weight(Math.floor(index / width), index % width)));
    return [name, width, rows, Buffer.concat(numbers)];
  });
}

function number(size: number, write: (buffer: Buffer) => void): Buffer {
  const buffer = Buffer.alloc(size);
  write(buffer);
  return buffer;
}

const whole = (value: number) => number(4, (buffer) => buffer.writeInt32LE(value));
const part = (value: number) => number(4, (buffer) => buffer.writeFloatLE(value));
const long = (value: number) => number(8, (buffer) => buffer.writeBigUInt64LE(BigInt(value)));
/**
 * The length counts bytes, not characters: "▁" takes three in UTF-8.
 */
const text = (value: string) => Buffer.concat([long(Buffer.byteLength(value)), Buffer.from(value)]);
/**
 * The type tells a reader how to take the value, so it has to fit the function that wrote it: 8
 * goes with text, 4 with whole, 6 with part.
 */
const field = (name: string, value: Buffer, type: number) => Buffer.concat([text(name), whole(type), value]);
/**
 * Type 9 announces a list; the type of its values and their number follow once, before all values.
 */
const list = (name: string, values: Buffer[], type: number) =>
  Buffer.concat([text(name), whole(9), whole(type), long(values.length), ...values]);
