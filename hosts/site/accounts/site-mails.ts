import { randomUUID } from 'node:crypto';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

import { createTransport } from 'nodemailer';

interface Mail {
  readonly to: string;
  readonly subject: string;
  readonly text: string;
}

export type SendMail = (mail: Mail) => Promise<void>;

/**
 * Sends through the mail server of an address such as "smtp://name:password@mail.example?from=vesk@example.org",
 * or writes each mail into the folder that is named instead.
 */
export function makeSendMail(way: string, origin: string): SendMail {
  const isServer = /^smtps?:\/\//.test(way);
  const server = isServer ? new URL(way) : undefined;
  const user = decodeURIComponent(server?.username ?? '');
  const from =
    server?.searchParams.get('from') ??
    (user.includes('@') ? user : `vesk@${new URL(origin).hostname}`);
  const envelope = ({ to, subject, text }: Mail) => ({
    from: { name: 'Vesk', address: from },
    // As an object it is one address, whatever stands in it.
    to: { name: '', address: to },
    subject,
    text,
  });
  if (server) {
    server.searchParams.delete('from');
    const transport = createTransport(server.href);
    return async (mail) => {
      await transport.sendMail(envelope(mail));
    };
  }
  const transport = createTransport({ streamTransport: true, buffer: true });
  return async (mail) => {
    const { message } = await transport.sendMail(envelope(mail));
    await mkdir(way, { recursive: true, mode: 0o700 });
    const name = `${Date.now()}-${randomUUID()}.eml`;
    await writeFile(join(way, name), message, { mode: 0o600 });
  };
}
