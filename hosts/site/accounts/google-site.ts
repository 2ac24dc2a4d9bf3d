import { fieldsOf, textOf, type Fields } from '~/base/fields';

import type { GoogleSettings } from '../site-settings';

const longestAnswer = 10_000;

export interface GooglePerson {
  /** Theirs for good, unlike the address. */
  readonly subject: string;
  readonly email: string;
  readonly isVerified: boolean;
}

/** What the site asks Google for. */
export interface GoogleSite {
  /** Where the browser goes to sign in. */
  readonly signInAddress: (asked: {
    readonly back: string;
    readonly state: string;
    readonly challenge: string;
  }) => Promise<string>;
  /** Who came back with this code. */
  readonly personOf: (code: string, back: string, verifier: string) => Promise<GooglePerson>;
}

async function ask(address: string, body?: URLSearchParams): Promise<Fields> {
  const answer = await fetch(address, {
    ...(body && { method: 'POST', body }),
    signal: AbortSignal.timeout(longestAnswer),
  });
  if (!answer.ok) throw new Error(`${new URL(address).host} answered ${answer.status}.`);
  return fieldsOf(await answer.json());
}

export function makeGoogleSite({ site, clientId, secret }: GoogleSettings): GoogleSite {
  let found: Promise<Fields> | undefined;
  const addresses = () => {
    found ??= ask(new URL('/.well-known/openid-configuration', site).href).catch((error) => {
      // The next sign-in tries again.
      found = undefined;
      throw error;
    });
    return found;
  };
  return {
    async signInAddress({ back, state, challenge }) {
      const address = new URL(textOf((await addresses()).authorization_endpoint));
      const asked = {
        client_id: clientId,
        redirect_uri: back,
        response_type: 'code',
        scope: 'openid email',
        state,
        code_challenge: challenge,
        code_challenge_method: 'S256',
        prompt: 'select_account',
      };
      for (const [name, value] of Object.entries(asked)) address.searchParams.set(name, value);
      return address.href;
    },
    async personOf(code, back, verifier) {
      const { issuer, token_endpoint } = await addresses();
      const body = new URLSearchParams({
        grant_type: 'authorization_code',
        client_id: clientId,
        client_secret: secret,
        redirect_uri: back,
        code,
        code_verifier: verifier,
      });
      const { id_token } = await ask(textOf(token_endpoint), body);
      // It comes from Google itself over a connection of our own, so its signature says nothing new.
      const [, claims = ''] = textOf(id_token).split('.');
      const person = fieldsOf(JSON.parse(Buffer.from(claims, 'base64url').toString()));
      const isForUs =
        person.iss === issuer && person.aud === clientId && Number(person.exp) * 1000 > Date.now();
      const [subject, email] = [textOf(person.sub), textOf(person.email).toLowerCase()];
      if (!isForUs || !subject || !email) throw new Error('Google told of nobody for this site.');
      return { subject, email, isVerified: person.email_verified === true };
    },
  };
}
