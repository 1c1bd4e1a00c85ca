/*
 * Tests whether a local endpoint is served by a program that knows the relay secret of this data
 * folder. A random nonce is sent to the port, and the answer must hold an HMAC over that nonce and
 * a recent timestamp; the secret itself isn't sent. No usable reply gives "unreachable", and a
 * reply that proves nothing gives "unverified".
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import type { BridgeAnswer } from '#bridge/bridge-types.ts';
import { RELAY_PROOF_PATH, readRelaySecret, relayHmac } from '#engine/mcp/relay-proof.ts';
import { nodeHttp } from '#engine/socket/node-http.ts';

/**
 * Accepts the loopback address with a port and this exact path. Five digits also allow 99999, so
 * the port's upper limit is tested separately.
 */
const ADDRESS = /^http:\/\/127\.0\.0\.1:([1-9]\d{0,4})\/mcp$/;
/**
 * Covers the whole exchange, since the signal also ends a body that comes too slowly.
 */
const ANSWER_WITHIN_MS = 3_000;
const LONGEST_ANSWER = 1_024;
/**
 * Applies in both directions; a timestamp exactly this far away is already refused.
 */
const CLOCKS_APART_MS = 10_000;

/** Whether the endpoint that agents are sent to is this workspace's own, and no other program that took its port. */
export async function proveEndpoint(
  endpoint: string,
  dataDir: string,
): Promise<BridgeAnswer<'mcp.testConnection'>> {
  const port = Number(ADDRESS.exec(endpoint)?.[1]);
  // An address that doesn't match gives NaN, for which each comparison is false. Written this way
  // round, the test refuses NaN as well as 70000; "port > 65_535" would let NaN through.
  if (!(port <= 65_535)) return { state: 'unverified', endpoint: null };
  // Fresh for each test, so an answer to an earlier question doesn't count.
  const nonce = randomBytes(32).toString('hex');
  const began = performance.now();
  // A refused connection and a timeout both end as null. A refused status gives an empty text
  // instead, which then fails as proof.
  const answer = await challenge(port, nonce).catch(() => null);
  if (answer === null) return { state: 'unreachable', endpoint };
  if (!isProof(answer, nonce, dataDir)) return { state: 'unverified', endpoint };
  const elapsedMs = Math.max(0, performance.now() - began);
  return { state: 'verified', endpoint, checkedAt: new Date().toISOString(), elapsedMs };
}

/** The endpoint's words; none when it refuses, or says too much. */
async function challenge(port: number, nonce: string): Promise<string> {
  const signal = AbortSignal.timeout(ANSWER_WITHIN_MS);
  const path = `${RELAY_PROOF_PATH}?nonce=${nonce}`;
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const request = nodeHttp().get(
    { host: '127.0.0.1', port, path, agent: false, signal },
    async (response) => {
      try {
        let text = '';
        response.setEncoding('utf8');
        if (response.statusCode === 200) {
          for await (const part of response) {
            text += part;
            // Stops reading here, so that an endless body can't fill the memory.
            if (text.length > LONGEST_ANSWER) break;
          }
        }
        // Lets go of the connection, also when the status was not 200 and the body was left
        // unread.
        response.destroy();
        resolve(text.length > LONGEST_ANSWER ? '' : text);
      } catch (error) {
        // The HTTP client doesn't wait for this async callback, so a failure while reading has to
        // be passed to the promise by hand.
        reject(error);
      }
    },
  );
  request.on('error', reject);
  return promise;
}

function isProof(answer: string, nonce: string, dataDir: string): boolean {
  try {
    const { nonce: answered, ts, hmac } = JSON.parse(answer);
    if (answered !== nonce || !Number.isSafeInteger(ts)) return false;
    if (Math.abs(Date.now() - ts) >= CLOCKS_APART_MS) return false;
    const secret = readRelaySecret(dataDir);
    // Exactly 64 hex digits make 32 bytes. Without this test, decoding would stop quietly at a bad
    // digit, and timingSafeEqual throws when the lengths differ.
    if (secret === null || typeof hmac !== 'string' || !/^[0-9a-f]{64}$/.test(hmac)) return false;
    return timingSafeEqual(Buffer.from(hmac, 'hex'), Buffer.from(relayHmac(secret, nonce, ts), 'hex'));
  } catch {
    // Neither an answer of another form nor a secret that can't be read proves anything.
    return false;
  }
}
