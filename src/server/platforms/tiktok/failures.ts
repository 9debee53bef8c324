import {
  ConnectTimeoutError,
  ErrorReason,
  InvalidResponseCompositeError,
  InvalidResponseError,
  InvalidUniqueIdError,
  SignAPIError,
  SignatureMissingTokensError,
  SignatureRateLimitError,
  UserOfflineError,
} from 'tiktok-live-connector';
import type { TikTokFailure } from './index.ts';

/** A refusal's text holds its status and the whole answer. */
const FOREIGN_ANSWER = /status 5\d\d|<(?:!doctype|html)\b/i;

export function failureOf(error: unknown): TikTokFailure | null {
  if (error instanceof UserOfflineError) return 'offline';
  if (error instanceof InvalidUniqueIdError) return 'badId';
  if (error instanceof InvalidResponseError || error instanceof InvalidResponseCompositeError) return 'badAnswer';
  if (error instanceof ConnectTimeoutError) return 'timeout';
  if (error instanceof SignatureRateLimitError) return 'rateLimit';
  if (error instanceof SignatureMissingTokensError) return 'noTokens';
  if (!(error instanceof SignAPIError)) return null;
  // Whoever is no signing service has no cookies for TikTok.
  if (error.reason === ErrorReason.EMPTY_COOKIES || FOREIGN_ANSWER.test(error.message)) return 'webPage';
  // The signing service was never reached or never answered, so it can't have refused.
  return error.reason === ErrorReason.CONNECT_ERROR ? 'timeout' : 'signing';
}
