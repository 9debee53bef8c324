/**
 * A certificate for this machine's name that only its maker vouches for, as a virus scanner or a company's proxy makes them
 * for all hosts whose TLS it opens.
 */
import { generateKeyPairSync, sign } from 'node:crypto';

export function ownCertificate(): { key: string; cert: string } {
  const { privateKey, publicKey } = generateKeyPairSync('ed25519');
  const ed25519 = der(0x30, Buffer.from('06032b6570', 'hex'));
  const commonName = Buffer.from('0603550403', 'hex');
  const name = der(0x30, der(0x31, der(0x30, commonName, der(0x0c, Buffer.from('localhost')))));
  const valid = der(0x30, ...['200101000000Z', '491231235959Z'].map((time) => der(0x17, Buffer.from(time))));
  const serial = der(0x02, Buffer.from([1]));
  const told = der(0x30, serial, ed25519, name, valid, name, publicKey.export({ format: 'der', type: 'spki' }));
  const signature = der(0x03, Buffer.from([0]), sign(null, told, privateKey));
  const cert = der(0x30, told, ed25519, signature).toString('base64').replace(/.{64}/g, '$&\n');
  return {
    key: privateKey.export({ format: 'pem', type: 'pkcs8' }).toString(),
    cert: `-----BEGIN CERTIFICATE-----\n${cert}\n-----END CERTIFICATE-----\n`,
  };
}

function der(tag: number, ...parts: Buffer[]): Buffer {
  const content = Buffer.concat(parts);
  // Nothing in it takes more than 255 bytes.
  const size = content.length < 128 ? [content.length] : [0x81, content.length];
  return Buffer.concat([Buffer.from([tag, ...size]), content]);
}
