/** A platform has refused a message for good. Other failures of sending pass, and the message is sent again. */
export class MessageRefused extends Error {}
