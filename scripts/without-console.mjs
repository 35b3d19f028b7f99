/** A program of Windows that opens no console window, made of one that does. @param {Buffer} program */
export function withoutConsole(program) {
  const header = program.readUInt32LE(0x3c);
  // The field that says what the program runs in: 3 is a console, 2 is none.
  program.writeUInt16LE(2, header + 0x5c);
  return program;
}
