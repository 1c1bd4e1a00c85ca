const FRONT_MATTER = /^---\r?\n(.*?)\r?\n---/s;

/** The fields between a file's first two lines of dashes; none where it doesn't begin with them. */
export function readFrontMatter(text: string): Partial<Record<string, string>> {
  const lines = FRONT_MATTER.exec(text)?.[1]?.split(/\r?\n/) ?? [];
  return Object.fromEntries(
    lines
      .map((line) => /^([^:]+):(.*)$/.exec(line))
      .filter((match) => match !== null)
      .map(([, key = '', value = '']) => [key.trim(), unquoted(value.trim())])
      .filter(([key]) => key !== ''),
  );
}

export function withoutFrontMatter(text: string): string {
  return text.replace(FRONT_MATTER, '').trimStart();
}

function unquoted(value: string): string {
  return value.replace(/^["']/, '').replace(/["']$/, '');
}
