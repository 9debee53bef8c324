package org.bukkit.plugin.java;

import java.util.logging.Logger;
import org.bukkit.command.Command;
import org.bukkit.command.CommandSender;

public abstract class JavaPlugin {
  public abstract boolean onCommand(CommandSender sender, Command command, String label, String[] args);

  /** The server puts the logger's name before each line. */
  public Logger getLogger() {
    return Logger.getLogger(getClass().getSimpleName());
  }
}
