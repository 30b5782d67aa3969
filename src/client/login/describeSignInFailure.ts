import { isTranslationOf } from "../../shared/text/serverTexts.ts";
import type { Texts } from "../../shared/text/texts.ts";
import type { Failure } from "../connection/Failure.ts";

/** Returns a message that tells the user why the sign-in has failed. */
export function describeSignInFailure({ status, message, data }: Failure, texts: Texts): string {
  if (status === 500) return texts.IDS_UNEXPECTED_ERROR;
  if (status === 0) return texts.SERVER_CONNECTION_FAILURE;
  if (status !== 401) return message || texts.SERVER_CONNECTION_FAILURE;
  const { error, errorMessage } = (data ?? {}) as { error?: unknown; errorMessage?: unknown };
  if (
    isTranslationOf("IDS_ERR_PASSWORD_NOT_FOUND", error) ||
    isTranslationOf("USER_NOT_FOUND", error)
  ) {
    return texts.INVALID_LOGIN;
  }
  const explanation = typeof error !== "string" && typeof errorMessage === "string" && errorMessage;
  return explanation || texts.SERVER_CONNECTION_FAILURE;
}
