/** Whether a text names a business by one of its names, however it writes "and", accents or the legal form. */
export function namesAny(names: readonly string[], text: string): boolean {
  const words = ` ${wordsOfName(text)} `;
  return names.some((name) => {
    const sought = wordsOfName(name);
    return sought !== '' && words.includes(` ${sought} `);
  });
}

/** Empty for a name of which nothing is left to look for. */
export function wordsOfName(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replaceAll(/[\p{M}'’]/gu, '')
    .replaceAll('&', ' and ')
    .replaceAll(/\b(?:pty|proprietary|ltd|limited)\b/g, ' ')
    .replaceAll(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
}
