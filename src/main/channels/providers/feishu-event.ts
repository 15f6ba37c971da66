/** A message event of the Feishu open platform; only the members that are read. */
export interface FeishuEvent {
  type: 'event';
  event?: {
    message?: {
      chat_id: string;
      /** "p2p" or "group". */
      chat_type?: string;
      message_id: string;
      /** "text", "post", "image" and others. */
      message_type?: string;
      /** JSON text, with members by type. */
      content?: string;
      /** Milliseconds since the epoch, as text. */
      create_time?: string;
      mentions?: { id?: { open_id?: string } }[];
    };
    sender?: { sender_id?: { open_id?: string } };
  };
}
