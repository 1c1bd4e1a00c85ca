import { decodeHTML } from 'entities';

/** Characters can be written as their name or number. */
export function readable(text: string): string {
  return plainText(text.includes('&') ? decodeHTML(text) : text)
    .replaceAll(/\s+/g, ' ')
    .trim();
}

/** Dots that lead to a price: "Dog wash ..... $55". */
const LEADER = /(?:(?<!\. ?)(?:\. ?){2,}|[·•]) ?(?=\$\d)/g;

/** Without what nobody sees, and with the plain form of hyphens that don't break and of longer dashes. */
export function plainText(text: string): string {
  return text
    .normalize('NFKC')
    .replaceAll(/\p{DI}/gu, '')
    .replaceAll(/[\u2010-\u2015\u2212]/g, '-')
    .replaceAll(LEADER, ' ');
}
