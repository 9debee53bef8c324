package org.bukkit.plugin.java;

import java.util.logging.Logger;
import org.bukkit.Server;
import org.bukkit.command.Command;
import org.bukkit.command.CommandSender;
import org.bukkit.plugin.Plugin;

public abstract class JavaPlugin implements Plugin {
  private Server server;

  /** The real one brings much more. */
  public final void init(Server server) {
    this.server = server;
  }

  public final Server getServer() {
    return server;
  }

  public void onEnable() {}

  public abstract boolean onCommand(CommandSender sender, Command command, String label, String[] args);

  /** The server puts the logger's name before each line. */
  public Logger getLogger() {
    return Logger.getLogger(getClass().getSimpleName());
  }
}
