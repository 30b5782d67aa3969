import { encodedTwice, integer, type KnownRequests, oneOf, record, text } from "../shapes.ts";
import { form } from "./forms.ts";
import { id } from "./values.ts";

export const signIn: KnownRequests = {
  "POST authentication/servers": {
    "names of the data sets": { ...form, action: text },
  },
  "POST authentication/styleSettings": {
    "look before the sign-in": { ...form, action: text, serverIndex: integer },
  },
  "POST authentication/login": {
    "with a password": {
      ...form,
      username: encodedTwice(text),
      password: encodedTwice(text),
      serverIndex: integer,
    },
    "with an identity": {
      ...form,
      username: encodedTwice(text),
      password: encodedTwice(text),
      federatedUserInfo: record({ federatedId: text, authenticationServiceBaseUrl: text }),
      serverIndex: integer,
    },
  },
  "POST authentication/singleSignOn": {
    "where to sign in": { ...form, isSSO: oneOf(true), serverIndex: integer },
  },
  "POST keepAlive": {
    "is the session known": { testSession: oneOf(true) },
  },
  "POST user/changePassword": {
    password: {
      ...form,
      action: text,
      password: encodedTwice(text),
      newPassword: encodedTwice(text),
    },
  },
  "POST user/updateCurrencySetting": {
    currency: { ...form, action: text, selectedCurrencyTableId: id },
  },
};
