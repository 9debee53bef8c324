package org.bukkit;

import java.util.Collection;
import org.bukkit.command.CommandSender;
import org.bukkit.entity.Player;

public interface Server {
  Collection<? extends Player> getOnlinePlayers();

  boolean dispatchCommand(CommandSender sender, String commandLine);
}
