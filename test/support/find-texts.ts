// Tells which files below a folder hold which of some texts: [["path", "text"], …]
import { filesOf } from './files-of.ts';

const [folder, ...texts] = process.argv.slice(2) as [string, ...string[]];
const found = Object.entries(filesOf(folder)).flatMap(([path, content]) =>
  texts.filter((text) => content.includes(Buffer.from(text).toString('latin1'))).map((text) => [path, text]),
);
console.log(JSON.stringify(found));
