/**
 * Node.js' clients and servers for the web, loaded when first used. An ordinary import of `node:http` asks it for all
 * it offers, and so loads `fetch` and what that needs, which costs an idle service 9 MB.
 */
export function nodeHttp() {
  return process.getBuiltinModule('node:http');
}

export function nodeHttps() {
  return process.getBuiltinModule('node:https');
}
