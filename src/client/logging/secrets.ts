/** The names of fields that must never be in the log, in lower case. */
const SECRET_NAMES = [
  "password",
  "newpassword",
  "otp",
  "instanceid",
  "federateduserinfo",
  "singlesignonparams",
  "shareddashboard",
  "shareddashboardfile",
  "sharedurlid",
];
/** A link may be part of another link or of JSON, where "=" and "&" may be escaped. */
const EQUALS = "(?:=|%(?:25)*3D|\\\\u003d)";
const VALUE = "(?:(?!%(?:25)*26|\\\\u0026)[^&#\\s\"'<>])+";
/** Finds the "=" first, and then looks back for the name. This is much faster in long texts. */
const SECRET_IN_LINK = new RegExp(
  `(${EQUALS})(?<=(?:${SECRET_NAMES.join("|")})${EQUALS})${VALUE}`,
  "gi",
);

export function isSecretField(name: string): boolean {
  return SECRET_NAMES.includes(name.toLowerCase());
}

/** Replaces secrets in the queries of links by "{redacted}". */
export function redactLinkSecrets(text: string): string {
  return text.replace(SECRET_IN_LINK, "$1{redacted}");
}
