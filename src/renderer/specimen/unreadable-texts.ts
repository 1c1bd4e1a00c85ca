/**
 * Walks the visible text of the page and lists what stands out too little from its ground. Each
 * colour is painted on a one-pixel canvas and read back as numbers. See-through grounds are mixed
 * with those of the ancestors, then the text with the result, before the two are compared.
 */
type Colour = [red: number, green: number, blue: number, alpha: number];

/** The texts of the page that miss the contrast of WCAG AA. Disabled controls are exempt, as they are there. */
export function unreadableTexts(): string[] {
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  // The same text at the same contrast is listed once, however often it occurs.
  const found = new Set<string>();
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const element = node.parentElement!;
    const text = node.textContent!.trim();
    if (
      !text ||
      !element.checkVisibility() ||
      element.closest(':disabled, [aria-disabled="true"], .unseen')
    ) {
      continue;
    }
    const { color, fontSize, fontWeight } = getComputedStyle(element);
    const ground = groundOf(element);
    const contrast = contrastOf(over(read(color), ground), ground);
    // Large text gets by with 3 instead of 4.5: from 24px, or from 18.66px when bold. 20px at
    // weight 600 still needs 4.5.
    const large = Number.parseFloat(fontSize) >= (Number(fontWeight) >= 700 ? 18.66 : 24);
    if (contrast < (large ? 3 : 4.5)) found.add(`${text} (${contrast.toFixed(2)})`);
  }
  return [...found];

  function read(colour: string): Colour {
    // Without clearing, a see-through colour would mix with the one read before.
    context.clearRect(0, 0, 1, 1);
    context.fillStyle = colour;
    context.fillRect(0, 0, 1, 1);
    const [red, green, blue, alpha] = context.getImageData(0, 0, 1, 1).data;
    return [red!, green!, blue!, alpha! / 255];
  }

  function groundOf(element: Element | null): Colour {
    // Above the root element the page counts as white.
    if (!element) return [255, 255, 255, 1];
    const own = read(getComputedStyle(element).backgroundColor);
    return own[3] === 1 ? own : over(own, groundOf(element.parentElement));
  }

  function over([red, green, blue, alpha]: Colour, ground: Colour): Colour {
    // Half-transparent black over white gives 0 × 0.5 + 255 × 0.5 = 127.5.
    const mix = (part: number, under: number) => part * alpha + under * (1 - alpha);
    return [mix(red, ground[0]), mix(green, ground[1]), mix(blue, ground[2]), 1];
  }

  function contrastOf(one: Colour, other: Colour): number {
    // Sorted, so the order of the arguments doesn't matter: black and white give 1.05 / 0.05 = 21
    // either way.
    const [dark, light] = [luminance(one), luminance(other)].sort((a, b) => a - b) as [number, number];
    return (light + 0.05) / (dark + 0.05);
  }

  function luminance([red, green, blue]: Colour): number {
    const linear = (part: number) =>
      part / 255 <= 0.04045 ? part / 255 / 12.92 : ((part / 255 + 0.055) / 1.055) ** 2.4;
    return 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue);
  }
}
