import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

const cost = 15;
const atOnce = 4;

let running = 0;
const waiting: (() => void)[] = [];

/** Each takes 32 MiB and a core for a while, so only a few run side by side. */
async function derive(password: string, salt: Buffer, power: number): Promise<Buffer> {
  if (running >= atOnce) await new Promise<void>((resolve) => waiting.push(resolve));
  else running++;
  try {
    return await new Promise((resolve, reject) => {
      const options = { N: 2 ** power, r: 8, p: 1, maxmem: 2 ** power * 2048 };
      scrypt(password.normalize('NFC'), salt, 32, options, (error, key) =>
        error ? reject(error) : resolve(key),
      );
    });
  } finally {
    // Whoever waits longest takes over this place.
    const next = waiting.shift();
    if (next) next();
    else running--;
  }
}

/** For the database: cost, salt and key. */
export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16);
  const key = await derive(password, salt, cost);
  return [cost, salt.toString('base64url'), key.toString('base64url')].join('.');
}

/** Whether it is the hashed one. Takes as long where there is none, so that nobody learns who has an account. */
export async function isPassword(password: string, hash: string | null): Promise<boolean> {
  const [power, salt = '', key = ''] = hash?.split('.') ?? [];
  const wanted = Buffer.from(key, 'base64url');
  const found = await derive(password, Buffer.from(salt, 'base64url'), Number(power ?? cost));
  return wanted.length === found.length && timingSafeEqual(wanted, found);
}
