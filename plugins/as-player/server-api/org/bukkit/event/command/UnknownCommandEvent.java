package org.bukkit.event.command;

/** Comes for each command that can't be read, not only for unknown ones. */
public abstract class UnknownCommandEvent {
  /** What the sender will read, with marks for its colours. Null where the server is set to say nothing. */
  public abstract String getMessage();
}
