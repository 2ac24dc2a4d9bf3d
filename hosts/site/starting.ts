/** Ends the program with a sentence that tells the user what to do. */
export function giveUp(reason: string): never {
  console.error(reason);
  process.exit(1);
}

/** The port that the user names in PORT, or the usual one. */
export function choosePort(usual: number): number {
  const port = Number(process.env.PORT || usual);
  if (Number.isInteger(port) && port >= 0 && port <= 65_535) return port;
  return giveUp('PORT must be a number from 0 to 65535.');
}

/** Ends the program that could not listen on its port. */
export function giveUpPort(port: number, error: NodeJS.ErrnoException): never {
  if (error.code === 'EADDRINUSE') {
    giveUp(
      `Port ${port} is in use. If Vesk runs already, use that one or end it; else name another port in PORT.`,
    );
  }
  if (error.code === 'EACCES') {
    giveUp(`You may not use port ${port}: name one above 1023 in PORT.`);
  }
  return giveUp(`Vesk could not start: ${error.message}`);
}
